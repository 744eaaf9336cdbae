/** Changes how long the messages of a conversation stay. */
import { log } from '../../core/log';
import { getOurPubKeyStrFromCache } from '../../core/own-identity';
import { OstrelService } from '../../core/schema';
import type { ConversationModel } from './conversation';
import { getDestination } from './destination';
import type { MessageModel } from './message';
import { stampText } from './stamp-text';
import { conversationsSurroundings } from './surroundings';

interface ExpireTimerChange {
  /** Seconds; nothing turns the timer off. */
  readonly seconds: number | null | undefined;
  readonly source: string | undefined;
  /** Absent when the change is made here; it is then sent. */
  readonly receivedAt: number | undefined;
  /** Another of our devices made it. */
  readonly fromSync: boolean;
}

export async function changeExpireTimer(
  conversation: ConversationModel,
  { seconds, source = getOurPubKeyStrFromCache(), receivedAt, fromSync }: ExpireTimerChange,
  shouldCommit: boolean,
): Promise<void> {
  const expireTimer = seconds || 0;
  const isOutdated = receivedAt && receivedAt <= (conversation.get('expireTimerSetAt') ?? 0);
  if (isOutdated || expireTimer === (conversation.get('expireTimer') || 0)) {
    return;
  }
  const destination = receivedAt ? undefined : getDestination(conversation);
  log.info("Update conversation 'expireTimer'", conversation.idForLogging(), expireTimer, source);
  // The notice stands before whatever is sent after it.
  const timestamp = receivedAt ? receivedAt - 1 : stampText();
  const notice = {
    flags: OstrelService.DataMessage.Flags.EXPIRATION_TIMER_UPDATE,
    expirationTimerUpdate: { expireTimer, source, fromSync },
    expireTimer: 0,
    sent_at: timestamp,
  };
  const message = await conversation.setAndStore(
    { expireTimer, expireTimerSetAt: timestamp },
    () =>
      receivedAt
        ? conversation.addSingleIncomingMessage({
            ...notice,
            unread: 1,
            source,
            received_at: timestamp,
          })
        : conversation.addSingleOutgoingMessage(notice),
  );
  if (conversation.isActive()) {
    conversation.set({ active_at: timestamp });
  }
  if (shouldCommit) {
    await conversation.commit();
  }
  if (destination) {
    await sendExpireTimer(conversation, message, destination);
  }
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
