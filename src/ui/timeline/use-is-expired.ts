/** Watches over a message on screen that disappears: where the program slept, its time may have passed long ago. */
import { useEffect, useState } from 'react';
import { log } from '../../core/log';
import { removeExpiredMessage } from '../../messaging/conversations/disappearing-messages';
import { getIncrement } from '../../messaging/conversations/timer-choices';
import type { PropsForMessage } from '../../state/message-props';

const EXPIRATION_CHECK_MINIMUM = 2000;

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
    const interval = Math.max(EXPIRATION_CHECK_MINIMUM, getIncrement(expirationLength));
    const timer = setInterval(checkExpired, interval);
    return () => clearInterval(timer);
  }, [id, convoId, expirationLength, expirationTimestamp, isExpired]);
  return { isExpired };
}
