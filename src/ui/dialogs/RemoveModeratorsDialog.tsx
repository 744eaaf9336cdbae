/** A moderator of a room takes others off the list, or steps down. */
import { styled } from 'styled-components';
import { removeModerators } from '../../messaging/actions/moderation';
import { useConversationPropsById } from '../../state/hooks';
import type { Closable, OfConversation } from '../../state/modals';
import { useSet } from '../../state/view-hooks';
import { MemberListItem } from '../kit/MemberListItem';
import { FormDialog } from './FormDialog';

export function RemoveModeratorsDialog({ conversationId, onClose }: OfConversation & Closable) {
  const { groupAdmins = [] } = useConversationPropsById(conversationId) ?? {};
  const { uniqueValues: chosen, addTo, removeFrom } = useSet();
  return (
    <FormDialog
      title={i18n('removeModerators')}
      okText={i18n('remove')}
      isEmpty={chosen.length === 0}
      onAnswer={() => removeModerators(conversationId, chosen)}
      onClose={onClose}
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
    </FormDialog>
  );
}

const List = styled.div`
  display: grid;
  gap: 4px;
  grid-template-columns: minmax(0, 1fr);
  width: min(420px, 75cqw);
`;
