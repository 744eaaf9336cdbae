/** Tells which files of the attachments folder no stored record refers to any more. */
import type { StoredConversation } from '../../data/conversation-record';
import type { MessageAttributes } from '../../data/message-record';
import { getConversationCount } from './conversations';
import { getMessageCount } from './messages';
import { prepare } from './open-instance';
import { jsonToObject } from './stored-records';

/** Records read at a time: a large history must not stand in memory whole. */
const chunkSize = 50;

export function removeKnownAttachments(paths: readonly string[]): string[] {
  const candidates = new Set(paths);
  const removePaths = (known: readonly string[]) => {
    for (const path of known) {
      candidates.delete(path);
    }
  };

  console.log(`removeKnownAttachments: About to iterate through ${getMessageCount()} messages`);
  const messages = forEachRecord<MessageAttributes>('messages', message =>
    removePaths(getExternalFilesForMessage(message)),
  );
  console.log(`removeKnownAttachments: Done processing ${messages} messages`);

  console.log(
    `removeKnownAttachments: About to iterate through ${getConversationCount()} conversations`,
  );
  const conversations = forEachRecord<StoredConversation>('conversations', conversation =>
    removePaths(getExternalFilesForConversation(conversation)),
  );
  console.log(`removeKnownAttachments: Done processing ${conversations} conversations`);
  return [...candidates];
}

/** Gives the number of records. */
function forEachRecord<T>(table: 'messages' | 'conversations', visit: (record: T) => void): number {
  const readChunk = prepare<{ rowid: number; json: string }>(
    `SELECT rowid, json FROM ${table} WHERE rowid > ? ORDER BY rowid ASC LIMIT ?`,
  );
  let count = 0;
  let last = Number.MIN_SAFE_INTEGER;
  while (true) {
    const rows = readChunk.all(last, chunkSize);
    for (const { rowid, json } of rows) {
      visit(jsonToObject<T>(json));
      last = rowid;
    }
    count += rows.length;
    if (rows.length < chunkSize) {
      return count;
    }
  }
}

function getExternalFilesForMessage(message: MessageAttributes): string[] {
  return present([
    ...(message.attachments ?? []).flatMap(attachment => [
      attachment.path,
      attachment.thumbnail?.path,
      attachment.screenshot?.path,
    ]),
    ...(message.quote?.attachments ?? []).map(attachment => attachment.thumbnail?.path),
    ...(message.contact ?? []).map(contact => contact.avatar?.avatar?.path),
    ...(message.preview ?? []).map(preview => preview.image?.path),
  ]);
}

function getExternalFilesForConversation({ avatar, profileAvatar }: StoredConversation): string[] {
  return present([typeof avatar === 'object' ? avatar?.path : undefined, profileAvatar?.path]);
}

/** Records that were stored on Windows may have its separators. */
function present(paths: readonly (string | null | undefined)[]): string[] {
  return paths
    .filter(path => typeof path === 'string' && path !== '')
    .map(path => (path as string).replaceAll('\\', '/'));
}
