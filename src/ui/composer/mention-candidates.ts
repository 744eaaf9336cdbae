/** Who can be spoken to in a group. */
import { getConversationController } from '../../messaging/conversations/controller';
import type { ConversationModelProps } from '../../state/conversation-props';
import type { MentionMember } from '../../state/conversations';
import type { Mention } from './editor/mention-form';

/** Stands for the name of who has none. */
export const NAMELESS = 'Anonymous';

/** Those whose names hold the text. Rooms have their list in the store, as nobody knows all members. */
export function findUsersOfGroup(
  { isPrivate, isPublic, members = [] }: ConversationModelProps,
  membersOfRoom: readonly MentionMember[],
  query: string,
): readonly Mention[] {
  if (isPrivate) {
    return [];
  }
  const users = isPublic
    ? membersOfRoom
        .map(({ id, authorProfileName }) => ({ id, display: authorProfileName }))
        .filter(({ display }) => display !== NAMELESS)
    : members.map(id => ({
        id,
        display: getConversationController().get(id)?.getProfileName() || NAMELESS,
      }));
  return users.filter(({ display }) => display.toLowerCase().includes(query.toLowerCase()));
}
