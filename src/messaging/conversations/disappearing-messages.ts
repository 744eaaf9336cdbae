/** Deletes every message whose countdown has ended: one alarm, always set for the next one. */
import { DURATION } from '../../core/constants';
import { log } from '../../core/log';
import { throttle } from '../../core/rate-limits';
import { channels } from '../../data/channel';
import type { MessageAttributes } from '../../data/message-record';
import { getNowWithNetworkOffset, isNetworkTimeKnown } from '../../network/network-time';
import { messageExpired } from '../../state/conversations';
import { removeMessage, removeMessages } from './remove-messages';

/** The longest time-out there is, some 24 days. */
const MAX_TIMEOUT_MS = 2 ** 31 - 1;
/** So that a message that cannot be deleted does not keep the program busy. */
const RETRY_MS = DURATION.SECONDS;

const CLOCK_INTERVAL_MS = 10 * DURATION.SECONDS;
const CLOCK_JUMP_MS = 20 * DURATION.SECONDS;

let isListening = false;
let alarm: ReturnType<typeof setTimeout> | undefined;

export function initExpiringMessageListener(): void {
  if (isListening) {
    throw new Error('expiring messages listener is already init');
  }
  isListening = true;
  setAlarm();
  watchClock();
}

/** Sets the alarm anew, once a second at most. */
export function updateExpiringMessagesCheck(): void {
  if (isListening) {
    setAlarmSoon();
  }
}

const setAlarmSoon = throttle(setAlarm, DURATION.SECONDS);

async function setAlarm(minWaitMs = 0): Promise<void> {
  try {
    const [next] = await channels.getNextExpiringMessage();
    if (!next?.expires_at) {
      return;
    }
    const waitMs = Math.max(next.expires_at - Date.now(), minWaitMs);
    log.info(`The next message disappears in ${Math.round(waitMs / DURATION.SECONDS)} seconds`);
    clearTimeout(alarm);
    alarm = setTimeout(sweep, Math.min(waitMs, MAX_TIMEOUT_MS));
  } catch (error) {
    log.error('The next disappearing message is not known:', error);
  }
}

async function sweep(): Promise<void> {
  try {
    await removeMessages(async () => {
      const expired = await channels.getExpiredMessages();
      log.info(`${expired.length} messages disappear`);
      return expired;
    }, showWithout);
    await setAlarm();
  } catch (error) {
    log.error('destroyExpiredMessages: Error deleting expired messages', error);
    await setAlarm(RETRY_MS);
  }
}

function showWithout({
  id: messageId,
  conversationId: conversationKey,
}: Pick<MessageAttributes, 'id' | 'conversationId'>): void {
  globalThis.inboxStore?.dispatch(messageExpired({ conversationKey, messageId }));
}

/** For a message on screen that outlived its countdown, as after the computer slept. */
export async function removeExpiredMessage(id: string, conversationId: string): Promise<void> {
  // First: a full disk keeps it until there is room.
  showWithout({ id, conversationId });
  await removeMessage(id);
}

/** A computer that slept, or whose clock was put forward, is late for its alarms. */
function watchClock(): void {
  let lastTime = Date.now();
  let mayHaveBeenAhead = true;
  setInterval(() => {
    const now = Date.now();
    mayHaveBeenAhead ||= now < lastTime;
    if (mayHaveBeenAhead && isClockRight()) {
      mayHaveBeenAhead = false;
      restartCountdowns();
    } else if (now - lastTime > CLOCK_JUMP_MS) {
      updateExpiringMessagesCheck();
    }
    lastTime = now;
  }, CLOCK_INTERVAL_MS);
}

/** Nodes have told us. While the clock is behind, every countdown would seem to have begun ahead of it. */
const isClockRight = (): boolean =>
  isNetworkTimeKnown() && Math.abs(getNowWithNetworkOffset() - Date.now()) < DURATION.MINUTES;

/** What was read while the clock was ahead would stay until that time has come. */
async function restartCountdowns(): Promise<void> {
  await channels
    .restartCountdowns()
    .catch(error => log.error('Messages may outlive their time:', error));
  await setAlarm();
}
