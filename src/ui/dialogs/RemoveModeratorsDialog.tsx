/** A moderator of a room takes others off the list, or steps down. */
import { useDispatch } from 'react-redux';
import { styled } from 'styled-components';
import { removeModerators } from '../../messaging/actions/moderation';
import { useConversationPropsById } from '../../state/hooks';
import { updateRemoveModeratorsModal } from '../../state/modals';
import { useSet } from '../../state/view-hooks';
import { MemberListItem } from '../kit/MemberListItem';
import { MivraButtonColor } from '../kit/MivraButton';
import { MivraWrapperModal } from '../kit/MivraWrapperModal';
import { useSlowAnswer } from './use-slow-answer';

export function RemoveModeratorsDialog({ conversationId }: { readonly conversationId: string }) {
  const dispatch = useDispatch();
  const { groupAdmins = [] } = useConversationPropsById(conversationId) ?? {};
  const { uniqueValues: chosen, addTo, removeFrom } = useSet();
  const close = () => dispatch(updateRemoveModeratorsModal(null));

  const { isBusy, confirm } = useSlowAnswer(
    async () => chosen.length > 0 && removeModerators(conversationId, chosen),
    close,
  );

  return (
    <MivraWrapperModal
      title={i18n('removeModerators')}
      isloading={isBusy}
      onClose={close}
      okButton={{
        text: i18n('remove'),
        color: MivraButtonColor.Primary,
        disabled: chosen.length === 0,
        onClickOkHandler: confirm,
      }}
      cancelButton={{ status: true, text: i18n('cancel'), onClickCancelHandler: close }}
    >
      <List>
        {groupAdmins.map(id => (
          <MemberListItem
            key={id}
            pubkey={id}
            isSelected={chosen.includes(id)}
            onSelect={addTo}
            onUnselect={removeFrom}
          />
        ))}
        {groupAdmins.length === 0 && i18n('noModeratorsToRemove')}
      </List>
    </MivraWrapperModal>
  );
}

const List = styled.div`
  display: grid;
  gap: 4px;
  grid-template-columns: minmax(0, 1fr);
  width: min(420px, 75cqw);
`;
