/** Brings contacts into a group. */
import { styled } from 'styled-components';
import { inviteContacts } from '../../messaging/actions/invite-contacts';
import type { Closable, OfConversation } from '../../state/modals';
import { useSet } from '../../state/view-hooks';
import { ContactChoice } from './ContactChoice';
import { FormDialog } from './FormDialog';

export function InviteContactsDialog({ conversationId, onClose }: OfConversation & Closable) {
  const chosen = useSet();
  return (
    <FormDialog
      title={i18n('inviteContacts')}
      okText={i18n('add')}
      onAnswer={() => {
        inviteContacts(conversationId, chosen.uniqueValues);
        return true;
      }}
      onClose={onClose}
    >
      <Place>
        <ContactChoice groupId={conversationId} chosen={chosen} />
      </Place>
    </FormDialog>
  );
}

const Place = styled.div`
  display: flex;
  flex-direction: column;
  max-height: 50cqh;
  width: min(420px, 75cqw);
`;
