/**
 * Resolves names of the name service to account ids. A record is encrypted under a key made from the name itself, and
 * three nodes must agree on what it says.
 */
import { DURATION } from '../core/constants';
import { fromHexToArray, fromUInt8ArrayToBase64, toHex } from '../core/encoding';
import { TaskTimedOutError } from '../core/errors';
import { log } from '../core/log';
import { doWithin } from '../core/promises';
import { readJson } from '../core/read-json';
import { getSodiumRenderer, type Sodium } from '../core/sodium';
import { callWorkerOnce } from '../core/worker/bridge';
import { handleTimestampOffset } from './network-time';
import { getRandomSnode } from './pool';
import { snodeRpc } from './rpc';
import type { Snode } from './snode';

const REQUIRED_ANSWERS = 3;

/** A node may never answer, and the user waits. Then another one is asked, and gets more time: a slow line needs it. */
const PATIENCE_MS = 5 * DURATION.SECONDS;
const MOST_SILENT_NODES = 3;

/** A record of the older form has no nonce. */
interface NameRecord {
  readonly encrypted_value?: string;
  readonly nonce?: string;
}

/** Gives what the record holds, in hex; the caller checks that it is an account id. */
export async function getMivraIDForWuxName(name: string): Promise<string> {
  try {
    const nameHash = await hashName(name);
    let olderKey: Promise<Uint8Array> | undefined;
    const getOlderKey = () => {
      olderKey ??= callWorkerOnce('deriveOlderNameKey', name);
      return olderKey;
    };
    const answers = await Promise.all(
      Array.from({ length: REQUIRED_ANSWERS }, async () =>
        decryptRecord(name, await requestRecord(nameHash), getOlderKey),
      ),
    );
    const [first = ''] = answers;
    if (answers.some(answer => answer !== first)) {
      throw new Error('WUXresolve: Validation failed');
    }
    return first;
  } catch (error) {
    log.warn('WUXresolve: error', error);
    throw error;
  }
}

async function requestRecord(nameHash: string): Promise<NameRecord> {
  for (let attempt = 1; ; attempt += 1) {
    const targetNode = await getRandomSnode();
    try {
      return await doWithin(attempt * PATIENCE_MS, abortHandle =>
        requestRecordOf(targetNode, nameHash, abortHandle),
      );
    } catch (error) {
      if (!(error instanceof TaskTimedOutError) || attempt === MOST_SILENT_NODES) {
        throw error;
      }
    }
  }
}

async function requestRecordOf(
  targetNode: Snode,
  nameHash: string,
  abortHandle: AbortSignal,
): Promise<NameRecord> {
  const { status, body } = await snodeRpc({
    method: 'torviad_request',
    params: { endpoint: 'vyn_resolve', params: { type: 0, name_hash: nameHash } },
    targetNode,
    abortHandle,
  });
  if (status !== 200 || !body) {
    throw new Error('WUXresolve:Failed to resolve VYN');
  }
  let reply: { result?: NameRecord | null; t?: unknown } | null;
  try {
    reply = readJson(String(body));
  } catch {
    log.warn('WUXresolve: failed to parse vyn result body', body);
    throw new Error('WUXresolve: json VYN resovle');
  }
  handleTimestampOffset(reply?.t, targetNode);
  return reply?.result ?? {};
}

/** In base64. */
export async function hashName(name: string): Promise<string> {
  const sodium = await getSodiumRenderer();
  return fromUInt8ArrayToBase64(sodium.crypto_generichash(32, nameBytes(name), null));
}

export async function decryptRecord(
  name: string,
  { encrypted_value: encryptedValue, nonce }: NameRecord,
  getOlderKey: () => Promise<Uint8Array>,
): Promise<string> {
  if (!encryptedValue) {
    throw new Error('WUXresolve: no encrypted_value');
  }
  const sodium = await getSodiumRenderer();
  const key = await deriveKey(sodium, name, nonce ? undefined : getOlderKey);
  try {
    const ciphertext = fromHexToArray(encryptedValue);
    const value = nonce
      ? sodium.crypto_aead_xchacha20poly1305_ietf_decrypt(
          null,
          ciphertext,
          null,
          fromHexToArray(nonce),
          key,
        )
      : sodium.crypto_secretbox_open_easy(
          ciphertext,
          new Uint8Array(sodium.crypto_secretbox_NONCEBYTES),
          key,
        );
    return toHex(value);
  } catch {
    throw new Error('WUXresolve: Decryption failed');
  }
}

async function deriveKey(
  sodium: Sodium,
  name: string,
  getOlderKey: (() => Promise<Uint8Array>) | undefined,
): Promise<Uint8Array> {
  try {
    if (getOlderKey) {
      return await getOlderKey();
    }
    const bytes = nameBytes(name);
    return sodium.crypto_generichash(32, bytes, sodium.crypto_generichash(32, bytes, null));
  } catch (error) {
    log.warn('WUXresolve: hashing failed', error);
    throw new Error('WUXresolve: Hashing failed');
  }
}

/** Capitals make no difference. Valid names are ASCII; one byte a character is all that the service knows. */
function nameBytes(name: string): Uint8Array {
  const characters = Array.from(name.toLowerCase(), character => character.codePointAt(0) ?? 0);
  if (characters.some(code => code > 255)) {
    throw new Error('A name of the name service has no such characters');
  }
  return Uint8Array.from(characters);
}
