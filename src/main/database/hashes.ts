/** Which messages of a swarm we have had: the last one from each node, and all that have not expired there yet. */
import { TTL_DEFAULT } from '../../core/constants';
import type { LastHashRecord, SeenMessageHashRecord } from '../../data/records';
import { assertGlobalInstance, prepare } from './open-instance';

/**
 * Any member of a swarm can invent hundreds of thousands a day, and name the latest time for each. Where an honest message is
 * forgotten for it and comes again, its sender and time still tell that it is here.
 */
const MOST_SEEN = 200_000;
/** What is remembered for longer came from no swarm: it keeps away what was deleted, or taken back. */
const LONGEST_SEEN_MS = 2 * TTL_DEFAULT.TTL_MAX;

export function updateLastHash({
  convoId,
  snode,
  hash,
  expiresAt,
  namespace,
}: LastHashRecord): void {
  if (typeof namespace !== 'number') {
    throw new Error('updateLastHash: namespace must be set to a number');
  }
  prepare(
    `INSERT OR REPLACE INTO lastHashes (id, snode, hash, expiresAt, namespace)
      VALUES (?, ?, ?, ?, ?)`,
  ).run(convoId, snode, hash, expiresAt ?? null, namespace);
}

export function getLastHashBySnode(
  convoId: string,
  snode: string,
  namespace: number,
): string | null {
  if (typeof namespace !== 'number') {
    throw new Error('getLastHashBySnode: namespace must be set to a number');
  }
  const hash = prepare<string>(
    'SELECT hash FROM lastHashes WHERE id = ? AND snode = ? AND namespace = ?',
  )
    .pluck()
    .get(convoId, snode, namespace);
  return hash ?? null;
}

export function cleanLastHashes(): void {
  prepare('DELETE FROM lastHashes WHERE expiresAt <= ?').run(Date.now());
}

export function saveSeenMessageHash({ expiresAt, hash }: SeenMessageHashRecord): void {
  // Two nodes may hand out the same message.
  prepare(
    'INSERT INTO seenMessages (expiresAt, hash) VALUES (?, ?) ON CONFLICT (hash) DO NOTHING',
  ).run(expiresAt ?? null, hash);
}

export function saveSeenMessageHashes(records: readonly SeenMessageHashRecord[]): void {
  assertGlobalInstance().transaction(() => records.forEach(saveSeenMessageHash))();
}

export function getSeenMessagesByHashList(hashes: readonly string[]): string[] {
  return prepare<string>(
    'SELECT hash FROM seenMessages WHERE hash IN (SELECT value FROM json_each(?))',
  )
    .pluck()
    .all(JSON.stringify(hashes));
}

export function cleanSeenMessages(): void {
  const now = Date.now();
  prepare('DELETE FROM seenMessages WHERE expiresAt <= ?').run(now);
  const { changes } = prepare(
    `DELETE FROM seenMessages WHERE rowid IN (
      SELECT rowid FROM seenMessages WHERE expiresAt <= ? ORDER BY rowid DESC LIMIT -1 OFFSET ?
    )`,
  ).run(now + LONGEST_SEEN_MS, MOST_SEEN);
  if (changes > 0) {
    console.warn(
      `A swarm has brought too many messages: forgot the hashes of the first ${changes}`,
    );
  }
}
