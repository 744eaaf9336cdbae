/** Watches over a message on screen that disappears: where the program slept, its time may have passed long ago. */
import { useEffect, useState } from 'react';
import { DURATION } from '../../core/constants';
import { log } from '../../core/log';
import { removeExpiredMessage } from '../../messaging/conversations/disappearing-messages';
import { getIncrement } from '../../messaging/conversations/timer-choices';
import type { PropsForMessage } from '../../state/message-props';

const EXPIRATION_CHECK_MINIMUM = 2 * DURATION.SECONDS;
const EXPIRATION_CHECK_MAXIMUM = DURATION.DAYS;

export function useIsExpired(message: PropsForMessage): { isExpired: boolean } {
  const { id, convoId, expirationLength, expirationTimestamp } = message;
  const [isExpired] = useState(Boolean(message.isExpired));
  useEffect(() => {
    if (!expirationLength || !expirationTimestamp) {
      return;
    }
    const checkExpired = () => {
      if (isExpired || Date.now() >= expirationTimestamp) {
        removeExpiredMessage(id, convoId).catch(error =>
          log.error('A message outlives its time:', error),
        );
      }
    };
    checkExpired();
    // Others may choose a countdown of many years, and no timer of the browser waits for months.
    const increment = Math.min(EXPIRATION_CHECK_MAXIMUM, getIncrement(expirationLength));
    const interval = Math.max(EXPIRATION_CHECK_MINIMUM, increment);
    const timer = setInterval(checkExpired, interval);
    return () => clearInterval(timer);
  }, [id, convoId, expirationLength, expirationTimestamp, isExpired]);
  return { isExpired };
}
