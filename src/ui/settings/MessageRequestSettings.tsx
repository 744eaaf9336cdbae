/** Everybody who waits for an answer, also those whose words we have read. */
import { memo } from 'react';
import { useDispatch, useSelector } from 'react-redux';
import { styled } from 'styled-components';
import {
  acceptMessageRequest,
  declineAllWithConfirm,
  declineConversationWithConfirm,
} from '../../messaging/actions/message-requests';
import { requestBanner } from '../../messaging/actions/setting-rows';
import { getConversationRequests } from '../../state/conversation-list';
import { type ConversationModelProps, getUsername } from '../../state/conversation-props';
import { updateUserDetailsModal } from '../../state/modals';
import { Avatar, AvatarSize } from '../kit/Avatar';
import { MivraButton, MivraButtonColor, MivraButtonType } from '../kit/MivraButton';
import { PageButton } from './PageButton';
import { EmptyPage, People, Person } from './People';
import { Toggle } from './SettingRows';

/** Whoever has hidden the banner over the chats looks for the requests here, and can have it back. */
export const MessageRequestSettings = () => (
  <>
    <Toggle {...requestBanner} />
    <Requests />
  </>
);

function Requests() {
  const requests = useSelector(getConversationRequests);
  if (requests.length === 0) {
    return <EmptyPage $picture="MsgReq">{i18n('noMessageRequestsPending')}</EmptyPage>;
  }
  return (
    <>
      <People of={requests}>
        {request => <MemoMessageRequestListSetting key={request.id} {...request} />}
      </People>
      <PageButton
        buttonColor={MivraButtonColor.Danger}
        text={i18n('clearAll')}
        onClick={() => declineAllWithConfirm(requests.map(({ id }) => id))}
      />
    </>
  );
}

const MemoMessageRequestListSetting = memo(function MessageRequestListSetting(
  request: ConversationModelProps,
) {
  const dispatch = useDispatch();
  const { id, isPrivate, isVynHolder, avatarPath = null } = request;
  const userName = getUsername(request);
  return (
    <Person>
      <Avatar
        size={AvatarSize.M}
        pubkey={id}
        isVynHolder={isVynHolder}
        onAvatarClick={
          isPrivate
            ? () =>
                dispatch(
                  updateUserDetailsModal({
                    conversationId: id,
                    userName,
                    authorAvatarPath: avatarPath,
                  }),
                )
            : undefined
        }
      />
      <b dir="auto">{userName}</b>
      <Answers>
        <MivraButton
          buttonType={MivraButtonType.Brand}
          buttonColor={MivraButtonColor.Danger}
          text={i18n('decline')}
          aria-label={`${i18n('decline')}: ${userName}`}
          onClick={() => declineConversationWithConfirm(id)}
        />
        <MivraButton
          buttonType={MivraButtonType.Brand}
          buttonColor={MivraButtonColor.Primary}
          text={i18n('accept')}
          aria-label={`${i18n('accept')}: ${userName}`}
          onClick={() => acceptMessageRequest(id)}
        />
      </Answers>
    </Person>
  );
});

const Answers = styled.div`
  display: flex;
  gap: 14px;
`;
