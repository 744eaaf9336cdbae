/** Watches over a message on screen that disappears: where the program slept, its time may have passed long ago. */
import { useEffect, useState } from 'react';
import { log } from '../../core/log';
import { removeExpiredMessage } from '../../messaging/conversations/disappearing-messages';
import { getIncrement } from '../../messaging/conversations/timer-options';

const EXPIRATION_CHECK_MINIMUM = 2000;

interface ExpiringMessage {
  readonly convoId: string;
  /** Both in milliseconds. */
  readonly expirationLength?: number;
  readonly expirationTimestamp?: number;
  readonly isExpired?: boolean;
}

export function useIsExpired(messageId: string, message: ExpiringMessage): { isExpired: boolean } {
  const { convoId, expirationLength, expirationTimestamp } = message;
  const [isExpired] = useState(Boolean(message.isExpired));
  useEffect(() => {
    if (!expirationLength || !expirationTimestamp) {
      return;
    }
    const checkExpired = () => {
      if (isExpired || Date.now() >= expirationTimestamp) {
        removeExpiredMessage(messageId, convoId).catch(error =>
          log.error('A message outlives its time:', error),
        );
      }
    };
    checkExpired();
    const interval = Math.max(EXPIRATION_CHECK_MINIMUM, getIncrement(expirationLength));
    const timer = setInterval(checkExpired, interval);
    return () => clearInterval(timer);
  }, [messageId, convoId, expirationLength, expirationTimestamp, isExpired]);
  return { isExpired };
}
