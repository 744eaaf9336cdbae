/** Changes how long the messages of a conversation stay. */
import { log } from '../../core/log';
import { getOurPubKeyStrFromCache } from '../../core/own-identity';
import { OstrelService } from '../../core/schema';
import type { ConversationModel } from './conversation';
import { getDestination } from './destination';
import type { MessageModel } from './message';
import { stampText } from './stamp-text';
import { conversationsSurroundings } from './surroundings';

/** The user's own change, of which the others hear. With 0 messages stay. */
export async function updateExpireTimer(
  conversation: ConversationModel,
  seconds: number,
): Promise<void> {
  if (seconds === getExpireTimer(conversation)) {
    return;
  }
  // Fails where nobody can write, before anything is stored.
  const destination = getDestination(conversation);
  // By a clock that is behind it would seem older than the one that the user saw, and count for nobody else.
  const timestamp = Math.max(stampText(), (conversation.get('expireTimerSetAt') ?? 0) + 1);
  const notice = await storeExpireTimer(conversation, seconds, timestamp, () =>
    conversation.addSingleOutgoingMessage(
      describeChange(seconds, getOurPubKeyStrFromCache(), timestamp),
    ),
  );
  await sendExpireTimer(conversation, notice, destination);
}

/** The timer of a secret group that somebody lets us into. */
export async function takeOverExpireTimer(
  group: ConversationModel,
  seconds: number,
  source: string,
  sentAt: number,
): Promise<void> {
  const isOutdated = sentAt <= (group.get('expireTimerSetAt') ?? 0);
  if (isOutdated || seconds === getExpireTimer(group)) {
    return;
  }
  // The notice stands before whatever is sent after it.
  const timestamp = sentAt - 1;
  await storeExpireTimer(group, seconds, timestamp, () =>
    group.addSingleIncomingMessage({
      ...describeChange(seconds, source, timestamp),
      unread: 1,
      source,
      received_at: timestamp,
    }),
  );
}

const getExpireTimer = (conversation: ConversationModel) => conversation.get('expireTimer') || 0;

const describeChange = (expireTimer: number, source: string, timestamp: number) => ({
  flags: OstrelService.DataMessage.Flags.EXPIRATION_TIMER_UPDATE,
  expirationTimerUpdate: { expireTimer, source },
  expireTimer: 0,
  sent_at: timestamp,
});

async function storeExpireTimer(
  conversation: ConversationModel,
  expireTimer: number,
  timestamp: number,
  addNotice: () => Promise<MessageModel>,
): Promise<MessageModel> {
  log.info("Update conversation 'expireTimer'", conversation.idForLogging(), expireTimer);
  const changes = { expireTimer, expireTimerSetAt: timestamp };
  const notice = await conversation.setAndStore(changes, addNotice);
  if (conversation.isActive()) {
    conversation.set({ active_at: timestamp });
  }
  await conversation.commit();
  return notice;
}

/** Tells the others of the change that the notice is about, unless there was another one since. */
export async function sendExpireTimer(
  conversation: ConversationModel,
  notice: MessageModel,
  destination = getDestination(conversation),
): Promise<void> {
  const expireTimer = notice.get('expirationTimerUpdate')?.expireTimer || undefined;
  if (expireTimer === (conversation.get('expireTimer') || undefined)) {
    const timestamp = Number(notice.get('sent_at'));
    await conversationsSurroundings
      .get()
      .sendExpirationTimerUpdate({ identifier: notice.id, timestamp, expireTimer }, destination);
  }
}
