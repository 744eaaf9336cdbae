/** Gives the content of an opened envelope to the one who handles its kind. */
import { DURATION } from '../../core/constants';
import { log } from '../../core/log';
import { OstrelService } from '../../core/schema';
import { getNowWithNetworkOffset } from '../../network/network-time';
import { BlockedNumberController } from '../conversations/blocked-contacts';
import { getConversationController } from '../conversations/controller';
import { tellIfDiskIsFull } from '../conversations/full-disk';
import {
  handleDataExtractionNotification,
  handleMessageRequestResponse,
  handleReceiptMessage,
  handleTypingMessage,
  handleUnsendMessage,
} from './control-content';
import { handleSwarmDataMessage } from './data-message';
import { getEnvelopeId, getSender, type ReceivedEnvelope } from './envelope';
import { removeFromCache } from './envelope-cache';
import { meetSender } from './meet-account';
import { queueReceived } from './received-messages';
import { receivingSurroundings } from './surroundings';

/** Senders take the network's time, so theirs is never far ahead of it. */
const MOST_AHEAD_MS = DURATION.DAYS;

/** Never fails. What is not handled now stays in the cache. */
export async function innerHandleSwarmContentMessage(
  received: ReceivedEnvelope,
  contentBytes: Uint8Array,
): Promise<void> {
  try {
    const content = OstrelService.Content.decode(contentBytes);
    // Anybody can put an old message into a new envelope. The time within is signed.
    const signedTime = content.dataMessage?.timestamp;
    const envelope = {
      ...received,
      timestamp: signedTime || received.timestamp,
      isTimeSigned: Boolean(signedTime),
    };
    if (await isRefused(envelope, content)) {
      return;
    }
    // Anybody can have any number of accounts. Of those who neither write nor call nothing stays.
    if (getConversationController().get(getSender(envelope)) || isCall(content)) {
      await meetSender(envelope);
    }
    await dispatch(envelope, content);
  } catch (error) {
    logFailure(received, error);
  }
}

async function isRefused(
  envelope: ReceivedEnvelope,
  content: OstrelService.Content,
): Promise<boolean> {
  if (!Object.values(content).some(Boolean)) {
    log.warn(`Nobody knows the kind of content in ${getEnvelopeId(envelope)}`);
    return true;
  }
  // It would stand above all later messages. Should our own clock be wrong, the cache has it still.
  if (isFarAhead(envelope.timestamp)) {
    log.warn(`${getEnvelopeId(envelope)} claims to come from the future`);
    return true;
  }
  const isBlocked = await BlockedNumberController.isBlockedAsync(envelope.source);
  if (isBlocked) {
    log.info('Dropping blocked user message');
    if (content.typingMessage || content.callMessage) {
      // Late it means nothing. Hundreds of them would push out what waits for better reasons.
      await removeFromCache(envelope);
    }
  }
  return isBlocked;
}

/** The network's time is asked for in doubt only: right after the start nobody knows it. */
export function isFarAhead(timestamp: number): boolean {
  const latest = timestamp - MOST_AHEAD_MS;
  return latest > Date.now() && latest > getNowWithNetworkOffset();
}

const isCall = ({ callMessage }: OstrelService.Content): boolean =>
  callMessage?.type === OstrelService.CallMessage.Type.OFFER;

/** Of the five kinds named here only the first that is there counts. The others may come together. */
async function dispatch(envelope: ReceivedEnvelope, content: OstrelService.Content): Promise<void> {
  const { contentHandlers } = receivingSurroundings.get();
  if (content.dataMessage) {
    await handleSwarmDataMessage(envelope, content.dataMessage);
  } else if (content.receiptMessage) {
    runBeside(envelope, handleReceiptMessage(envelope, content.receiptMessage));
  } else if (content.typingMessage) {
    await handleTypingMessage(envelope, content.typingMessage);
  } else if (content.configurationMessage) {
    runBeside(
      envelope,
      contentHandlers.configurationMessage(envelope, content.configurationMessage),
    );
  } else if (content.dataExtractionNotification) {
    const notice = content.dataExtractionNotification;
    await handleInItsChat(envelope, () => handleDataExtractionNotification(envelope, notice));
  } else {
    await dispatchOthers(envelope, content);
  }
}

async function dispatchOthers(
  envelope: ReceivedEnvelope,
  { unsendMessage, callMessage, messageRequestResponse }: OstrelService.Content,
): Promise<void> {
  if (unsendMessage) {
    runBeside(envelope, handleUnsendMessage(envelope, unsendMessage));
  }
  if (callMessage) {
    await receivingSurroundings.get().contentHandlers.callMessage(envelope, callMessage);
  }
  if (messageRequestResponse) {
    await handleInItsChat(envelope, () =>
      handleMessageRequestResponse(envelope, messageRequestResponse),
    );
  }
}

/** For what is stored singly: a contact may send thousands. What others write does not wait for it. */
async function handleInItsChat(
  envelope: ReceivedEnvelope,
  handle: () => Promise<void>,
): Promise<void> {
  const chat = getConversationController().get(envelope.source);
  if (chat) {
    queueReceived(chat, () => handle().catch(error => logFailure(envelope, error)));
  } else {
    await handle();
  }
}

/** For what may take long, while no later envelope depends on it. */
function runBeside(envelope: ReceivedEnvelope, handling: Promise<void>): void {
  handling.catch(error => logFailure(envelope, error));
}

function logFailure(envelope: ReceivedEnvelope, error: unknown): void {
  log.warn(`The content of ${getEnvelopeId(envelope)} stays in the cache:`, error);
  tellIfDiskIsFull(error);
}
