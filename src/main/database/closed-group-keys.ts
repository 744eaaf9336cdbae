/** The encryption keys of secret groups. Each rotation adds a pair; the last one added is the current one. */
import type { HexKeyPair, IdentityKeyRecord } from '../../data/records';
import { assertGlobalInstanceOrInstance, type Connection, prepare } from './open-instance';
import { getRecords, jsonToObject, objectToJSON } from './stored-records';

/** Of one group. Its creator can send any number, and each new one reads all of them. No message is tried with as many. */
const MOST_KEY_PAIRS = 1000;

export function addClosedGroupEncryptionKeyPair(
  groupPublicKey: string,
  keyPair: HexKeyPair,
  connection?: Connection,
): void {
  const database = assertGlobalInstanceOrInstance(connection);
  prepare(
    `INSERT INTO encryptionKeyPairsForClosedGroupV2 (groupPublicKey, timestamp, json)
      VALUES (?, ?, ?)`,
    database,
  ).run(groupPublicKey, Date.now(), objectToJSON(keyPair));
  const { changes } = prepare(
    `DELETE FROM encryptionKeyPairsForClosedGroupV2 WHERE id IN (
      SELECT id FROM encryptionKeyPairsForClosedGroupV2
        WHERE groupPublicKey = ? ORDER BY id DESC LIMIT -1 OFFSET ?
    )`,
    database,
  ).run(groupPublicKey, MOST_KEY_PAIRS);
  if (changes > 0) {
    console.warn(`A group has too many key pairs: removed the oldest ${changes}`);
  }
}

/** In the order of their rows: the clock may have been set back between two pairs. */
export function getAllEncryptionKeyPairsForGroup(
  groupPublicKey: string | { readonly key: string },
): HexKeyPair[] {
  return getRecords(
    'SELECT json FROM encryptionKeyPairsForClosedGroupV2 WHERE groupPublicKey = ? ORDER BY id',
    typeof groupPublicKey === 'string' ? groupPublicKey : groupPublicKey.key,
  );
}

export function getLatestClosedGroupEncryptionKeyPair(
  groupPublicKey: string,
): HexKeyPair | undefined {
  return getAllEncryptionKeyPairsForGroup(groupPublicKey).at(-1);
}

export function removeAllClosedGroupEncryptionKeyPairs(groupPublicKey: string): void {
  prepare('DELETE FROM encryptionKeyPairsForClosedGroupV2 WHERE groupPublicKey = ?').run(
    groupPublicKey,
  );
}

/** Older closed groups kept their key pair as an identity key. */
export function getIdentityKeyById(id: string, connection?: Connection): IdentityKeyRecord | null {
  const sql = 'SELECT json FROM identityKeys WHERE id = ?';
  const json = prepare<string>(sql, assertGlobalInstanceOrInstance(connection)).pluck().get(id);
  return json === undefined ? null : jsonToObject(json);
}
