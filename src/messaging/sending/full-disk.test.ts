/** How a send went, when the disk is full by then. */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import {
  alice,
  closeAccount,
  get,
  openAccount,
  surroundings,
} from '../../../tests/support/conversations';
import { fillPart } from '../../../tests/support/fill-part';
import { DURATION } from '../../core/constants';
import { PubKey } from '../../core/pubkey';
import { channels } from '../../data/channel';
import { getPendingMessages } from '../../data/pending-messages';
import { MessageSender } from './message-sender';
import { VisibleMessage } from './messages/visible-message';
import { PendingMessageCache } from './pending-message-cache';
import { PnServer } from './push-server';
import { sendsOfConversations } from './sends-of-conversations';
import { sendingSurroundings } from './surroundings';

beforeEach(async () => {
  await openAccount({ id: alice, type: 'private', isApproved: true, didApproveMe: true });
  surroundings.sendChatMessage.mockImplementation(sendsOfConversations.sendChatMessage);
  vi.spyOn(PnServer, 'notifyPnServer').mockResolvedValue();
  fillPart(sendingSurroundings, {
    prepareMessage: async () => {},
    handleMessageFinished: async () => {},
  });
});
afterEach(closeAccount);

const sealed = { wrappedEnvelope: new Uint8Array(), effectiveTimestamp: 1_800_000_000_001 };

test.each([
  ['sent', async () => sealed, { sent: 1, sent_to: [alice] }],
  [
    'refused',
    () => Promise.reject(new Error('no')),
    { errors: [{ name: 'Error', message: 'no' }] },
  ],
])(
  'that a message was %s shows once there is room, and holds up no other',
  async (_name, send, outcome) => {
    const sends = vi.spyOn(MessageSender, 'send').mockImplementation(send);
    const full = new Error('database or disk is full');
    const changes = vi.spyOn(channels, 'changeMessages').mockRejectedValue(full);
    await get(alice).sendMessage({ body: 'one' });
    await get(alice).sendMessage({ body: 'two' });
    await expect.poll(() => sends.mock.calls.length).toBeGreaterThan(1);
    await expect.poll(getPendingMessages).toEqual([]);
    changes.mockRestore();
    await vi.advanceTimersByTimeAsync(DURATION.MINUTES);
    await expect
      .poll(() => channels.getMessagesByConversation(alice))
      .toMatchObject([outcome, outcome]);
  },
);

test('what was sent does not go out again after the next start, though the disk was full', async () => {
  const cache = new PendingMessageCache();
  const text = new VisibleMessage({ timestamp: 1, body: 'hi' });
  const pending = await cache.add(new PubKey(alice), text);
  vi.spyOn(channels, 'createOrUpdateItem').mockRejectedValueOnce(new Error('disk is full'));
  await cache.remove(pending);
  expect(await getPendingMessages()).toHaveLength(1);
  await vi.advanceTimersByTimeAsync(DURATION.MINUTES);
  await expect.poll(getPendingMessages).toEqual([]);
});
