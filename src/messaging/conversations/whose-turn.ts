/** On whose account the things of a conversation have their places where others wait, too. */
import { isUsFromCache } from '../../core/own-identity';
import type { Source } from '../../core/turns';
import type { ConversationModel } from './conversation';
import { getConversationUnsafe } from './registry';

export const getSourceOf = (conversationId: string, sender = ''): Source => ({
  person: findPerson(conversationId),
  writer: `${conversationId} ${sender}`,
});

function findPerson(id: string): string {
  const conversation = getConversationUnsafe(id);
  if (conversation?.isPrivate() && !isUsFromCache(id) && !isChosen(conversation)) {
    // One of them can have any number of accounts.
    return 'strangers';
  }
  const inviter = conversation?.get('invitedBy');
  return inviter && !isUsFromCache(inviter) ? inviter : id;
}

/** The user has accepted them, or wants their files. */
const isChosen = (contact: ConversationModel): boolean =>
  contact.isApproved() || Boolean(contact.get('isTrustedForAttachmentDownload'));
