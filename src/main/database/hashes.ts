/** Which messages of a swarm we have had: the last one from each node, and all that have not expired there yet. */
import type { LastHashRecord, SeenMessageHashRecord } from '../../data/records';
import { assertGlobalInstance, prepare } from './open-instance';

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
  prepare('DELETE FROM seenMessages WHERE expiresAt <= ?').run(Date.now());
}
