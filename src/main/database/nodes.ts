/** Guard nodes, and the swarm of each polled id. */
import type { GuardNodeRecord } from '../../data/records';
import { assertGlobalInstance, prepare } from './open-instance';
import { getRecord } from './stored-records';

export function getGuardNodes(): GuardNodeRecord[] {
  return prepare<GuardNodeRecord>('SELECT ed25519PubKey FROM guardNodes ORDER BY id ASC').all();
}

/**
 * The list is replaced as a whole. If an insert fails, the transaction brings the former keys
 * back; an empty list leaves the table empty.
 */
export function updateGuardNodes(ed25519Keys: readonly string[]): void {
  assertGlobalInstance().transaction(() => {
    prepare('DELETE FROM guardNodes').run();
    for (const key of ed25519Keys) {
      prepare('INSERT INTO guardNodes (ed25519PubKey) VALUES (?)').run(key);
    }
  })();
}

/**
 * An id without a stored swarm gives an empty list, just like one whose stored list is empty.
 */
export function getSwarmNodesForPubkey(pubkey: string): string[] {
  return getRecord<string[]>('SELECT json FROM nodesForPubkey WHERE pubkey = ?', pubkey) ?? [];
}

export function removeSwarm(pubkey: string): void {
  prepare('DELETE FROM nodesForPubkey WHERE pubkey = ?').run(pubkey);
}

/**
 * The new list is not merged with the stored one, so callers must pass the complete swarm.
 */
export function updateSwarmNodesForPubkey(pubkey: string, ed25519Keys: readonly string[]): void {
  prepare('INSERT OR REPLACE INTO nodesForPubkey (pubkey, json) VALUES (?, ?)').run(
    pubkey,
    JSON.stringify(ed25519Keys),
  );
}
