/** Picks contacts for a group. The panel around it invites them through its handle, Enter inside it does, too. */
import { type Ref, useEffect, useImperativeHandle } from 'react';
import { inviteContacts } from '../../../messaging/actions/invite-contacts';
import { useSet } from '../../../state/view-hooks';
import { ContactChoice } from '../../dialogs/ContactChoice';

export interface InviteContactHandle {
  readonly onclick: () => void;
}

interface Props {
  readonly conversationId: string;
  readonly ref?: Ref<InviteContactHandle>;
  readonly onChoice: (isAnybodyChosen: boolean) => void;
}

export function InviteContact({ conversationId, ref, onChoice }: Props) {
  const chosen = useSet();
  const isAnybodyChosen = chosen.uniqueValues.length > 0;
  useEffect(() => onChoice(isAnybodyChosen), [onChoice, isAnybodyChosen]);
  function invite() {
    inviteContacts(conversationId, chosen.uniqueValues);
    // Another press must not invite them once more.
    chosen.empty();
  }
  useImperativeHandle(ref, () => ({ onclick: invite }));
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the rows inside take the keys
    <div
      style={{ display: 'flex', flexDirection: 'column' }}
      onKeyDown={event => {
        if (event.key === 'Enter') {
          event.preventDefault();
          invite();
        }
      }}
    >
      <ContactChoice groupId={conversationId} chosen={chosen} />
    </div>
  );
}
