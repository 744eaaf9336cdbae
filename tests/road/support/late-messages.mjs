/**
 * Loaded into the main process: whatever its windows, its browser or the network tell it comes late, each in its own order,
 * but hardly ever in that which a test has seen before.
 */
import { Socket } from 'node:net';

const LONGEST_MS = Number(process.env.MIVRA_LATE_MESSAGES);

/** By socket, what is yet to come. */
const waiting = new WeakMap();
const { push } = Socket.prototype;

Socket.prototype.push = function pushLate(...message) {
  const queue = waiting.get(this) ?? [];
  waiting.set(this, queue);
  queue.push(message);
  setTimeout(() => push.apply(this, queue.shift()), Math.random() * LONGEST_MS);
  return true;
};
