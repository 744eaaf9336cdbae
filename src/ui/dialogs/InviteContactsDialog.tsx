/** Brings contacts into a group. */
import { useDispatch } from 'react-redux';
import { styled } from 'styled-components';
import { inviteContacts } from '../../messaging/actions/invite-contacts';
import { updateInviteContactModal } from '../../state/modals';
import { useSet } from '../../state/view-hooks';
import { MivraButtonColor } from '../kit/MivraButton';
import { MivraWrapperModal } from '../kit/MivraWrapperModal';
import { useEnter } from '../kit/use-enter';
import { ContactChoice } from './ContactChoice';

export function InviteContactsDialog({ conversationId }: { readonly conversationId: string }) {
  const dispatch = useDispatch();
  const chosen = useSet();
  const close = () => dispatch(updateInviteContactModal(null));

  function invite() {
    inviteContacts(conversationId, chosen.uniqueValues);
    close();
  }
  useEnter(invite);

  return (
    <MivraWrapperModal
      title={i18n('inviteContacts')}
      onClose={close}
      okButton={{ text: i18n('add'), color: MivraButtonColor.Primary, onClickOkHandler: invite }}
      cancelButton={{ status: true, text: i18n('cancel'), onClickCancelHandler: close }}
    >
      <Place>
        <ContactChoice groupId={conversationId} chosen={chosen} />
      </Place>
    </MivraWrapperModal>
  );
}

const Place = styled.div`
  max-height: 50cqh;
  width: min(420px, 75cqw);
`;
