/** Deleting our own messages from our swarm. Every member must prove with its signature that it did. */
import { log } from '../core/log';
import { getOurPubKeyStrFromCache, getUserED25519KeyPair } from '../core/own-identity';
import { AbortRetryError, type RetryOptions, retry } from '../core/retry';
import { pickRandom } from './random';
import { snodeRpc } from './rpc';
import { type Deletion, findMembersWithoutProof, signDeletion } from './signed-requests';
import { ed25519Str, type Snode } from './snode';
import { getSwarmFor } from './swarms';

/** The Ed25519 keys of the swarm members that may still hold messages, or null when nothing could be deleted. */
type DeletionResult = string[] | null;

export function forceNetworkDeletion(): Promise<DeletionResult> {
  return deleteFromSwarm('forceNetworkDeletion', 'everything', async node => ({
    method: 'delete_all',
    timestamp: await getNetworkTime(node),
  }));
}

export function networkDeleteMessages(hashes: readonly string[]): Promise<DeletionResult> {
  return deleteFromSwarm('networkDeleteMessages', 'message', async () => ({
    method: 'delete',
    messages: hashes,
  }));
}

export async function getNetworkTime(snode: Snode): Promise<number> {
  const { body } = await snodeRpc({ method: 'info', params: {}, targetNode: snode });
  const { timestamp } = JSON.parse(String(body));
  if (!timestamp) {
    throw new Error(`getNetworkTime returned invalid timestamp: ${timestamp}`);
  }
  return timestamp;
}

async function deleteFromSwarm(
  operation: string,
  what: string,
  makeDeletion: (node: Snode) => Promise<Deletion>,
): Promise<DeletionResult> {
  const pubkey = getOurPubKeyStrFromCache();
  const keyPair = await getUserED25519KeyPair();
  if (!keyPair) {
    log.warn(`Cannot ${operation}, did not find user ed25519 key.`);
    return null;
  }

  const askOneMember = async () => {
    const node = pickRandom(await getSwarmFor(pubkey));
    if (!node) {
      throw new AbortRetryError(`Cannot ${operation}, without a valid swarm node.`);
    }
    const askOnce = async () => {
      const deletion = await makeDeletion(node);
      const { method } = deletion;
      const params = await signDeletion(pubkey, deletion, keyPair);
      const { body } = await snodeRpc({ method, params, targetNode: node, associatedWith: pubkey });
      return findMembersWithoutProof(pubkey, deletion, readSwarm(body, method, node));
    };
    return retry(askOnce, retryOptions(`${operation} INNER`));
  };
  try {
    return await retry(askOneMember, retryOptions(`${operation} OUTER`));
  } catch (error) {
    log.warn(`failed to delete ${what} on network:`, error);
    return null;
  }
}

function readSwarm(body: unknown, method: string, node: Snode) {
  const reply = parseOrNothing(String(body));
  if (!reply?.swarm || Object.keys(reply.swarm).length === 0) {
    throw new Error(
      `Invalid JSON response got for ${method} on snode ${ed25519Str(node.pubkey_ed25519)}, ${body}`,
    );
  }
  return reply.swarm;
}

function parseOrNothing(text: string) {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}

const retryOptions = (loop: string): RetryOptions => ({
  retries: 3,
  minTimeoutMs: 500,
  onFailedAttempt: (error, attempt, retriesLeft) =>
    log.warn(
      `${loop} request attempt #${attempt} failed. ${retriesLeft} retries left... ${error.message}`,
    ),
});
