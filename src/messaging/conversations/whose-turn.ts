/** On whose account the things of a conversation have their places where others wait, too. */
import { isUsFromCache } from '../../core/own-identity';
import type { Source } from '../../core/turns';
import { getConversationUnsafe } from './registry';

export function getSourceOf(conversation: string): Source {
  const inviter = getConversationUnsafe(conversation)?.get('invitedBy');
  return { person: inviter && !isUsFromCache(inviter) ? inviter : conversation, conversation };
}
