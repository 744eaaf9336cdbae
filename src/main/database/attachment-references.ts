/** Tells which files of the attachments folder no stored record refers to any more. */
import { findPaths } from '../../core/find-paths';
import { getConversationCount } from './conversations';
import { getMessageCount } from './messages';
import { prepare } from './open-instance';
import { readRecord } from './stored-records';

/** Records read at a time: a large history must not stand in memory whole. */
const chunkSize = 50;

export function removeKnownAttachments(paths: readonly string[]): string[] {
  const candidates = new Set(paths);
  const removePathsOf = (record: object) => {
    for (const path of findPaths(record)) {
      // Records that were stored on Windows may have its separators.
      candidates.delete(path.replaceAll('\\', '/'));
    }
  };

  console.log(`removeKnownAttachments: About to iterate through ${getMessageCount()} messages`);
  const messages = forEachRecord('messages', removePathsOf);
  console.log(`removeKnownAttachments: Done processing ${messages} messages`);

  console.log(
    `removeKnownAttachments: About to iterate through ${getConversationCount()} conversations`,
  );
  const conversations = forEachRecord('conversations', removePathsOf);
  console.log(`removeKnownAttachments: Done processing ${conversations} conversations`);
  return [...candidates];
}

/** Gives the number of records. */
function forEachRecord(
  table: 'messages' | 'conversations',
  visit: (record: object) => void,
): number {
  const readChunk = prepare<{ rowid: number; json: string }>(
    `SELECT rowid, json FROM ${table} WHERE rowid > ? ORDER BY rowid ASC LIMIT ?`,
  );
  let count = 0;
  let last = Number.MIN_SAFE_INTEGER;
  while (true) {
    const rows = readChunk.all(last, chunkSize);
    for (const { rowid, json } of rows) {
      visit(readRecord<object>(json) ?? {});
      last = rowid;
    }
    count += rows.length;
    if (rows.length < chunkSize) {
      return count;
    }
  }
}
