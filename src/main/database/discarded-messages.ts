/**
 * Messages on their way out. Each has files, and deleting the rows of a long chat takes seconds, so all that is to go loses
 * first, in one step, what it is found by. From then on only `getDiscardedMessages` gives it, also after a restart, to
 * whoever deletes the files and then the row.
 */
import type { MessageAttributes } from '../../data/message-record';
import { getExpiredMessages } from './messages';
import { assertGlobalInstance, prepare } from './open-instance';
import { getRecords } from './stored-records';

export function discardMessages(ids: readonly string[]): void {
  discard('id IN (SELECT value FROM json_each(?))', JSON.stringify(ids));
}

export function discardMessagesOfConversation(conversationId: string): void {
  discard('conversationId = ?', conversationId);
}

/** What disappeared while the program was off. */
export function discardExpiredMessages(): void {
  discardMessages(getExpiredMessages().map(({ id }) => id));
}

/** The list of chats tells the text of a chat's last message. Without it, that is read anew. */
function discard(condition: string, value: string): void {
  assertGlobalInstance().transaction(() => {
    prepare(
      `UPDATE conversations SET json = json_set(json, '$.lastMessage', NULL)
        WHERE id IN (SELECT conversationId FROM messages WHERE ${condition}) AND json_valid(json)`,
    ).run(value);
    prepare(
      `UPDATE messages SET conversationId = NULL, source = NULL, sent_at = NULL, expires_at = NULL
        WHERE ${condition}`,
    ).run(value);
  })();
}

export function getDiscardedMessages(limit: number): MessageAttributes[] {
  return getRecords('SELECT json FROM messages WHERE conversationId IS NULL LIMIT ?', limit);
}
