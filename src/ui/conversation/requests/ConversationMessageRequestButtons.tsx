/** Asks whether a stranger may chat with us. */
import { useDispatch } from 'react-redux';
import { styled } from 'styled-components';
import {
  acceptMessageRequest,
  declineConversationWithConfirm,
} from '../../../messaging/actions/message-requests';
import { setOverlayMode } from '../../../state/section';
import { MivraButton, MivraButtonColor, MivraButtonType } from '../../kit/MivraButton';
import { useIncomingRequest } from './use-incoming-request';

/**
 * The hook decides alone whether the banner shows, and it must run before the early return, since
 * React wants the same hooks in every render. Declining goes through a confirmation of its own, so
 * nothing else happens here.
 */
export function ConversationMessageRequestButtons() {
  const dispatch = useDispatch();
  const conversationId = useIncomingRequest();
  if (!conversationId) {
    return null;
  }
  return (
    <Banner>
      Allow this person to chat with you?
      <Buttons>
        <MivraButton
          buttonType={MivraButtonType.Medium}
          buttonColor={MivraButtonColor.Danger}
          text={i18n('decline')}
          onClick={() => declineConversationWithConfirm(conversationId)}
        />
        <MivraButton
          buttonType={MivraButtonType.Medium}
          buttonColor={MivraButtonColor.Primary}
          text={i18n('accept')}
          onClick={async () => {
            // The overlay is reset after the acceptance has gone through. If that fails, the line
            // below is not reached and the overlay stays as it was.
            await acceptMessageRequest(conversationId);
            dispatch(setOverlayMode(undefined));
          }}
        />
      </Buttons>
    </Banner>
  );
}

/**
 * The banner keeps its height when the column around it runs short of room.
 */
const Banner = styled.div`
  align-items: center;
  display: flex;
  flex: none;
  flex-direction: column;
  gap: 12px;
  padding: 12px 20px;
`;

/**
 * Long translations put the buttons below each other instead of squeezing them.
 */
const Buttons = styled.div`
  display: flex;
  flex-wrap: wrap;
  gap: 14px;
  justify-content: center;
`;
