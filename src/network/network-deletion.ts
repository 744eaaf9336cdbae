/** Deleting our own messages from our swarm. Every member must prove with its signature that it did. */
import { TaskTimedOutError } from '../core/errors';
import { log } from '../core/log';
import {
  type Ed25519KeyPairHex,
  getOurPubKeyStrFromCache,
  getUserED25519KeyPair,
} from '../core/own-identity';
import { doWithin } from '../core/promises';
import { readJson } from '../core/read-json';
import { AbortRetryError, logFailedAttempt, retry } from '../core/retry';
import { pickRandom } from './random';
import { NODE_PATIENCE_MS, snodeRpc } from './rpc';
import {
  type Deletion,
  findMembersWithoutProof,
  type MemberAnswer,
  signDeletion,
} from './signed-requests';
import { ed25519Str, type Snode } from './snode';
import { getSwarmFor, requestSnodesForPubkey } from './swarms';

const RETRIES = { retries: 3, minTimeoutMs: 500 };

/** The user waits meanwhile. When two members keep silent, it is the network. */
const MOST_SILENT_MEMBERS = 2;

/** The Ed25519 keys of the swarm members that may still hold messages, or null when nothing could be deleted. */
type DeletionResult = string[] | null;

interface Operation {
  readonly name: string;
  readonly method: Deletion['method'];
  /** For the log. */
  readonly what: string;
  /** Made anew for each request: it may hold the node's time. */
  makeDeletion(node: Snode, abortHandle: AbortSignal): Promise<Deletion>;
}

export function forceNetworkDeletion(): Promise<DeletionResult> {
  return deleteFromSwarm({
    name: 'forceNetworkDeletion',
    method: 'delete_all',
    what: 'everything',
    makeDeletion: async (node, abortHandle) => ({
      method: 'delete_all',
      timestamp: await getNetworkTime(node, abortHandle),
    }),
  });
}

export function networkDeleteMessages(hashes: readonly string[]): Promise<DeletionResult> {
  return deleteFromSwarm({
    name: 'networkDeleteMessages',
    method: 'delete',
    what: 'message',
    makeDeletion: async () => ({ method: 'delete', messages: hashes }),
  });
}

async function getNetworkTime(snode: Snode, abortHandle: AbortSignal): Promise<number> {
  const { body } = await snodeRpc({ method: 'info', params: {}, targetNode: snode, abortHandle });
  const { timestamp } = readJson<{ timestamp?: number }>(String(body));
  if (!timestamp) {
    throw new Error(`getNetworkTime returned invalid timestamp: ${timestamp}`);
  }
  return timestamp;
}

async function deleteFromSwarm(operation: Operation): Promise<DeletionResult> {
  const { name, method, what } = operation;
  const pubkey = getOurPubKeyStrFromCache();
  const keyPair = await getUserED25519KeyPair();
  if (!keyPair) {
    log.warn(`Cannot ${name}, did not find user ed25519 key.`);
    return null;
  }

  const silentMembers = new Set<string>();
  const askOneMember = async () => {
    const swarm = await getSwarmFor(pubkey);
    const node = pickRandom(swarm.filter(member => !silentMembers.has(member.pubkey_ed25519)));
    if (!node) {
      log.warn(`Cannot ${name}, without a valid swarm node.`);
      return null;
    }
    return doWithin(NODE_PATIENCE_MS, abortHandle =>
      retry(() => requestDeletion(node, operation, pubkey, keyPair, abortHandle), {
        ...RETRIES,
        onFailedAttempt: logFailedAttempt(`${method} INNER request`),
      }),
    ).catch(error => {
      if (error instanceof TaskTimedOutError) {
        silentMembers.add(node.pubkey_ed25519);
      }
      throw silentMembers.size < MOST_SILENT_MEMBERS
        ? error
        : new AbortRetryError('The members of the swarm keep silent');
    });
  };
  try {
    return await retry(askOneMember, {
      ...RETRIES,
      onFailedAttempt: logFailedAttempt(`${method} OUTER request`),
    });
  } catch (error) {
    log.warn(`failed to delete ${what} on network:`, error);
    return null;
  }
}

/**
 * Whoever answers names whom it likes: it could leave out the others, and sign with keys that it just made. One that leaves out
 * a member is no better than one that does not answer.
 */
async function pickMembers(
  pubkey: string,
  answers: Readonly<Record<string, MemberAnswer>>,
): Promise<Record<string, MemberAnswer>> {
  const areNamed = (swarm: readonly Snode[]) =>
    swarm.every(({ pubkey_ed25519 }) => Object.hasOwn(answers, pubkey_ed25519));
  let members = await getSwarmFor(pubkey);
  if (Object.keys(answers).length !== members.length || !areNamed(members)) {
    // What we know of the swarm may be outdated.
    members = await requestSnodesForPubkey(pubkey);
  }
  if (members.length === 0 || !areNamed(members)) {
    throw new AbortRetryError('The answer leaves out members of the swarm');
  }
  return Object.fromEntries(
    members.map(({ pubkey_ed25519: key }) => [key, answers[key] as MemberAnswer]),
  );
}

/** Asks one member, which passes the deletion on to the others. Gives those that did not prove it. */
async function requestDeletion(
  node: Snode,
  { method, makeDeletion }: Operation,
  pubkey: string,
  keyPair: Ed25519KeyPairHex,
  abortHandle: AbortSignal,
): Promise<string[]> {
  const deletion = await makeDeletion(node, abortHandle);
  const params = await signDeletion(pubkey, deletion, keyPair);
  const { body } = await snodeRpc({
    method,
    params,
    targetNode: node,
    associatedWith: pubkey,
    abortHandle,
  });
  try {
    const { swarm } = readJson<{ swarm: Record<string, MemberAnswer> }>(String(body));
    return await findMembersWithoutProof(pubkey, deletion, await pickMembers(pubkey, swarm));
  } catch (error) {
    if (error instanceof AbortRetryError) {
      throw error;
    }
    throw new Error(
      `Invalid JSON response got for ${method} on snode ${ed25519Str(node.pubkey_ed25519)}, ${body}`,
    );
  }
}
