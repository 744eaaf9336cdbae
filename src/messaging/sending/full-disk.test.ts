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
import { channels } from '../../data/channel';
import { getPendingMessages } from '../../data/pending-messages';
import { MessageSender } from './message-sender';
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
])('that a message was %s shows once there is room', async (_name, send, outcome) => {
  vi.spyOn(MessageSender, 'send').mockImplementation(send);
  const full = new Error('database or disk is full');
  const changes = vi.spyOn(channels, 'changeMessages').mockRejectedValue(full);
  await get(alice).sendMessage({ body: 'hi' });
  await expect.poll(() => changes.mock.calls).not.toEqual([]);
  changes.mockRestore();
  const writes = vi.spyOn(channels, 'createOrUpdateItem').mockRejectedValueOnce(full);
  const getPendingLater = async () => {
    await vi.advanceTimersByTimeAsync(DURATION.MINUTES);
    return getPendingMessages();
  };
  await expect.poll(getPendingLater).toEqual([]);
  expect(writes).toHaveBeenCalled();
  expect(await channels.getMessagesByConversation(alice)).toMatchObject([outcome]);
});
