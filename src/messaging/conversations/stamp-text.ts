/** When the user wrote something, for all who read it. */
import { DURATION } from '../../core/constants';
import { getNowWithNetworkOffset } from '../../network/network-time';

let lastSentAt = 0;

/**
 * The network's time. Recipients order texts by it and take two with the same one for the same text, so it grows, though
 * each reply of a node changes what we know of that clock.
 */
export function stampText(): number {
  const now = getNowWithNetworkOffset();
  const isCorrection = now <= lastSentAt && lastSentAt - now < DURATION.MINUTES;
  lastSentAt = isCorrection ? lastSentAt + 1 : now;
  return lastSentAt;
}
