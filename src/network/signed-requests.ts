/** Storage requests that only the account's owner can make, and the proofs that nodes give of a deletion. */
import { fromBase64ToArray, fromHexToArray, fromUInt8ArrayToBase64 } from '../core/encoding';
import { log } from '../core/log';
import type { Ed25519KeyPairHex } from '../core/own-identity';
import { AbortRetryError } from '../core/retry';
import { getSodiumRenderer } from '../core/sodium';
import { ed25519Str } from './snode';

export interface RetrieveParams {
  readonly pubKey: string;
  /** The last message that we have from this node; empty for none. */
  readonly lastHash: string;
  readonly namespace: number | undefined;
}

export async function signRetrieve(
  params: RetrieveParams,
  timestamp: number,
  keyPair: Ed25519KeyPairHex,
): Promise<object> {
  // Namespace 0 is older than namespaces, so its signature names none.
  const signature = await sign(`retrieve${params.namespace || ''}${timestamp}`, keyPair);
  return { timestamp, signature, pubkey_ed25519: keyPair.pubKey, ...params };
}

/** Everything the swarm holds for the account, or the messages with these hashes. */
export type Deletion =
  | { readonly method: 'delete_all'; readonly timestamp: number }
  | { readonly method: 'delete'; readonly messages: readonly string[] };

const subjectOf = (deletion: Deletion) =>
  deletion.method === 'delete' ? deletion.messages.join('') : `${deletion.timestamp}`;

export async function signDeletion(
  pubkey: string,
  deletion: Deletion,
  keyPair: Ed25519KeyPairHex,
): Promise<object> {
  const { method, ...what } = deletion;
  const signature = await sign(`${method}${subjectOf(deletion)}`, keyPair);
  return { pubkey, pubkey_ed25519: keyPair.pubKey.toUpperCase(), ...what, signature };
}

/** One member's answer to a deletion. */
export interface MemberAnswer {
  readonly failed?: boolean;
  readonly reason?: string;
  readonly code?: number;
  readonly deleted?: readonly string[];
  readonly signature?: string;
}

/** The Ed25519 keys of the members that did not delete or did not prove it. Fails when the swarm is no record of answers. */
export async function findMembersWithoutProof(
  pubkey: string,
  deletion: Deletion,
  swarm: Readonly<Record<string, MemberAnswer>>,
): Promise<string[]> {
  const answers = Object.entries(swarm);
  if (answers.length === 0) {
    throw new Error('No member of the swarm answered');
  }
  const sodium = await getSodiumRenderer();
  const withoutProof: string[] = [];
  for (const [memberEd25519, { failed, reason, code, deleted, signature }] of answers) {
    if (failed) {
      logFailedMember(deletion, memberEd25519, reason, code);
      if (code === 421) {
        throw new AbortRetryError('421 error on network delete_all. Retrying with a new snode');
      }
      withoutProof.push(memberEd25519);
      continue;
    }
    if (!deleted || !signature) {
      throw new Error(`A member of the swarm neither deleted nor failed: ${memberEd25519}`);
    }
    const isProven = sodium.crypto_sign_verify_detached(
      fromBase64ToArray(signature),
      `${pubkey}${subjectOf(deletion)}${deleted.join('')}`,
      fromHexToArray(memberEd25519),
    );
    if (!isProven) {
      withoutProof.push(memberEd25519);
    }
  }
  return withoutProof;
}

function logFailedMember(
  { method }: Deletion,
  memberEd25519: string,
  reason: string | undefined,
  code: number | undefined,
): void {
  const failure = `Could not ${method} on ${ed25519Str(memberEd25519)}`;
  if (reason && code) {
    log.warn(`${failure} due to error: ${reason}: ${code}`);
  } else if (method === 'delete_all') {
    log.warn(failure);
  } else {
    log.info(failure);
  }
}

async function sign(text: string, { privKey }: Ed25519KeyPairHex): Promise<string> {
  const sodium = await getSodiumRenderer();
  return fromUInt8ArrayToBase64(sodium.crypto_sign_detached(text, fromHexToArray(privKey)));
}
