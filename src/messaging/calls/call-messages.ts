/**
 * Call messages: sent past the queue, since they are worth nothing later, and kept in memory when they arrive. An offer
 * waits here for the user's answer, and candidates for the offer that they belong to.
 */
import { TTL_DEFAULT } from '../../core/constants';
import { log } from '../../core/log';
import { getOurPubKeyFromCache } from '../../core/own-identity';
import { sleepFor } from '../../core/promises';
import { PubKey } from '../../core/pubkey';
import { OstrelService } from '../../core/schema';
import { getSwarmPollingInstance } from '../../network/polling';
import { keepOpenToSend } from '../conversations/being-stored';
import { conversationsSurroundings } from '../conversations/surroundings';
import { getMessageQueue } from '../sending/message-queue';
import { CallMessage, type CallMessageParams } from '../sending/messages/control-messages';

export interface CachedCallMessage
  extends Pick<
    OstrelService.CallMessage,
    'type' | 'sdps' | 'sdpMLineIndexes' | 'sdpMids' | 'uuid'
  > {
  readonly sender: string;
  /** The envelope's: when the sender sent it, by the network's clock. */
  readonly timestamp: number;
  readonly receivedAt: number;
}

const { END_CALL, OFFER } = OstrelService.CallMessage.Type;

/** Anybody can send us any number of them. */
const MAX_CACHED_PER_SENDER = 50;

/** In the order of their arrival. */
let callCache: readonly CachedCallMessage[] = [];

/** Calls that this device is done with: hung up, declined, refused, or answered by another device of ours. */
const rejectedCallUUIDS = new Set<string>();

export const isCallRejected = (uuid: string): boolean => rejectedCallUUIDS.has(uuid);

/** Nothing that still comes about the call will be looked at, and the desktop stops telling of it. */
export function rejectCall(uuid: string): void {
  rejectedCallUUIDS.add(uuid);
  const caller = callCache.find(message => message.uuid === uuid)?.sender;
  if (caller && findLastMessageTypeFromSender(caller, OFFER)?.uuid === uuid) {
    conversationsSurroundings.get().clearIncomingCall(caller);
  }
  callCache = callCache.filter(message => message.uuid !== uuid);
}

export function pushCallMessageToCallCache(
  sender: string,
  { type, sdps, sdpMLineIndexes, sdpMids, uuid }: OstrelService.CallMessage,
  timestamp: number,
): CachedCallMessage {
  const receivedAt = Date.now();
  const message = { type, sdps, sdpMLineIndexes, sdpMids, uuid, sender, timestamp, receivedAt };
  const fresh = callCache.filter(
    cached => receivedAt - cached.receivedAt < TTL_DEFAULT.CALL_MESSAGE,
  );
  const ofSender = fresh.filter(cached => cached.sender === sender);
  const surplus = new Set(
    ofSender.slice(0, Math.max(0, ofSender.length + 1 - MAX_CACHED_PER_SENDER)),
  );
  callCache = [...fresh.filter(cached => !surplus.has(cached)), message];
  return message;
}

/** With an id only among the messages about that call. */
export function findLastMessageTypeFromSender(
  sender: string,
  type: OstrelService.CallMessage.Type,
  uuid?: string,
): CachedCallMessage | undefined {
  return callCache.findLast(
    message =>
      message.sender === sender &&
      message.type === type &&
      (uuid === undefined || message.uuid === uuid),
  );
}

/** The usual pace is too slow for somebody who hears it ring, or hears nothing any more. */
export const CALL_POLLING_MS = 1000;

export async function fetchMessagesWhile(isWaiting: () => boolean, pauseMs: number): Promise<void> {
  await sleepFor(pauseMs);
  while (isWaiting()) {
    await getSwarmPollingInstance()
      .pollForAllKeys()
      .catch(error => log.info('Could not ask for call messages:', error));
    await sleepFor(pauseMs);
  }
}

export const getCachedMessages = (): readonly CachedCallMessage[] => callCache;

type Content = Omit<CallMessageParams, 'timestamp'>;

export const createCallMessage = (content: Content) =>
  new CallMessage({ ...content, timestamp: Date.now() });

/** Gives the time on the envelope, or false when no node took the message. */
export function sendCallMessage(peer: string, content: Content): Promise<number | false> {
  return getMessageQueue().sendToPubKeyNonDurably(PubKey.cast(peer), createCallMessage(content));
}

/** Our other devices hear of it, too, and stop ringing. The other side comes first: it waits to be heard. */
export async function sendCallMessageAndSync(peer: string, content: Content): Promise<void> {
  const message = createCallMessage(content);
  const queue = getMessageQueue();
  await queue.sendToPubKeyNonDurably(PubKey.cast(peer), message);
  await queue.sendToPubKeyNonDurably(getOurPubKeyFromCache(), message);
}

/** Our other devices ring until they hear of an answer or an end. */
export function sendEndOfCall(peer: string, uuid: string, isRingingElsewhere: boolean): void {
  const send = isRingingElsewhere ? sendCallMessageAndSync : sendCallMessage;
  keepOpenToSend<unknown>(send(peer, { type: END_CALL, uuid })).catch(error =>
    log.warn('The other side is not told that the call has ended:', error),
  );
}
