/** Storing messages on a swarm and fetching them from it. */
import { log } from '../core/log';
import { getOurPubKeyStrFromCache, getUserED25519KeyPair } from '../core/own-identity';
import { readJson } from '../core/read-json';
import { handleHardforkResult } from './hard-forks';
import { getNowWithNetworkOffset, handleTimestampOffset } from './network-time';
import { snodeRpc } from './rpc';
import { type RetrieveParams, signRetrieve } from './signed-requests';
import type { Snode } from './snode';

/** Each one is stored. No digest takes as much. */
const LONGEST_HASH = 200;

/** Nodes send half as many. Any more come with the next reply: a hundred thousand would keep the database from everybody. */
const MOST_MESSAGES = 200;

export interface StoreParams {
  /** The account or closed group that the message is for. */
  readonly pubKey: string;
  /** Milliseconds, in decimal digits. */
  readonly ttl: string;
  /** Network time in milliseconds, in decimal digits. */
  readonly timestamp: string;
  /** The wrapped envelope in base64. */
  readonly data: string;
  readonly isSyncMessage?: boolean;
  readonly messageId?: string;
  readonly namespace: number;
}

/** As the node sent it. */
export interface RetrievedMessage {
  readonly hash: string;
  /** The wrapped envelope in base64. */
  readonly data: string;
  /** When the node drops the message, in milliseconds since the epoch. */
  readonly expiration: number;
}

interface StoreOptions {
  readonly abortHandle?: AbortSignal;
  /** Asked right before the message leaves. */
  readonly mayLeave?: () => Promise<boolean>;
}

/** The hash that the node gave the message, true when it gave none, false when it did not take the message. */
export async function storeOnNode(
  targetNode: Snode,
  params: StoreParams,
  options?: StoreOptions,
): Promise<string | boolean> {
  const { status, body } = await callStore(targetNode, params, options);
  if (status !== 200 || !body) {
    return false;
  }
  try {
    const reply = await readReply(body, targetNode);
    return isHash(reply.hash) && reply.hash !== '' ? reply.hash : true;
  } catch (error) {
    log.warn('store - the result could not be read:', (error as Error).message);
    return false;
  }
}

async function callStore(
  targetNode: Snode,
  params: StoreParams,
  options: StoreOptions | undefined,
) {
  try {
    return await snodeRpc({
      method: 'store',
      params,
      targetNode,
      associatedWith: params.pubKey,
      ...options,
    });
  } catch (error) {
    log.warn('store - send error:', error, `destination ${targetNode.ip}:${targetNode.port}`);
    throw error;
  }
}

/** The messages that came after the last one, oldest first. */
export async function retrieveNextMessages(
  targetNode: Snode,
  lastHash: string,
  associatedWith: string,
  namespace?: number,
  abortHandle?: AbortSignal,
): Promise<RetrievedMessage[]> {
  const { status, body } = await snodeRpc({
    method: 'retrieve',
    params: await signIfOurs({ pubKey: associatedWith, lastHash, namespace }),
    targetNode,
    associatedWith,
    timeout: 4000,
    abortHandle,
  });
  const address = `${targetNode.ip}:${targetNode.port}`;
  if (status !== 200) {
    log.warn('retrieve result is not 200');
    throw new Error(`_retrieveNextMessages - retrieve result is not 200 with ${address}`);
  }
  try {
    const { messages = [] } = await readReply(body, targetNode);
    if (!Array.isArray(messages)) {
      throw new Error('there is no list of messages');
    }
    const readable = messages.filter(isRetrievedMessage);
    if (readable.length < messages.length) {
      log.warn(`left out ${messages.length - readable.length} malformed messages of ${address}`);
    }
    return readable.slice(0, MOST_MESSAGES);
  } catch (error) {
    log.warn('exception while parsing json of nextMessage:', error);
    throw new Error(
      `_retrieveNextMessages - exception while parsing json of nextMessage ${address}: ${(error as Error).message}`,
    );
  }
}

const isHash = (value: unknown): value is string =>
  typeof value === 'string' && value.length <= LONGEST_HASH;

function isRetrievedMessage(value: unknown): value is RetrievedMessage {
  const message = value as RetrievedMessage | null;
  return (
    isHash(message?.hash) &&
    typeof message.data === 'string' &&
    typeof message.expiration === 'number'
  );
}

/** Closed groups have no key of their own to sign with. */
async function signIfOurs(params: RetrieveParams): Promise<object> {
  const keyPair =
    params.pubKey === getOurPubKeyStrFromCache() ? await getUserED25519KeyPair() : undefined;
  return keyPair ? signRetrieve(params, getNowWithNetworkOffset(), keyPair) : params;
}

/** Learns the network's time and version on the way. */
async function readReply(body: unknown, node: Snode): Promise<Record<string, unknown>> {
  const reply = readJson<Record<string, unknown>>(String(body));
  handleTimestampOffset(reply.t, node);
  await handleHardforkResult(reply);
  return reply;
}
