import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import {
  actions,
  alice,
  closeAccount,
  get,
  openAccount,
} from '../../../tests/support/conversations';
import { makeSnodes } from '../../../tests/support/network';
import { channels } from '../../data/channel';
import { forgetNetwork } from '../../network/memory';
import { handleTimestampOffset } from '../../network/network-time';
import type { Snode } from '../../network/snode';
import { deleteExternalMessageFiles } from '../attachments/stored-files';
import { initExpiringMessageListener, removeExpiredMessage } from './disappearing-messages';
import { getMessageById } from './load-messages';
import { MessageModel } from './message';
import { createSwarmMessageSentFromUs } from './message-factory';
import { saveMessage } from './save-messages';

vi.mock('../attachments/stored-files', { spy: true });

const DAY_MS = 86_400_000;
const [node] = makeSnodes(1) as [Snode];

beforeAll(async () => {
  await openAccount({ id: alice, type: 'private', active_at: 1 });
  await addMessage('late', 10, 60_000);
  initExpiringMessageListener();
});
beforeEach(() => void vi.mocked(deleteExternalMessageFiles).mockClear());
afterAll(closeAccount);

/** A countdown that began as long ago as the second number says, in milliseconds. */
async function addMessage(id: string, expireTimer: number, agoMs = 0): Promise<void> {
  await saveMessage({
    ...{ id, conversationId: alice, type: 'incoming', source: alice, body: id },
    ...{ expireTimer, expirationStartTimestamp: Date.now() - agoMs },
  });
}

async function whichAreLeft(...ids: string[]): Promise<string[]> {
  const messages = await Promise.all(ids.map(id => getMessageById(id)));
  return messages.flatMap(message => message?.id ?? []);
}

test('a message whose time came while the program was away goes soon after the start', async () => {
  await vi.advanceTimersByTimeAsync(1);
  expect(await whichAreLeft('late')).toEqual([]);
  expect(actions).toContainEqual({
    type: 'conversations/messageExpired',
    payload: { conversationKey: alice, messageId: 'late' },
  });
  expect(() => initExpiringMessageListener()).toThrow('already init');
});

test('messages go at their time, never before', async () => {
  await addMessage('soon', 20, 10_000);
  await addMessage('month', 30 * 86_400);
  await saveMessage({ id: 'unread', conversationId: alice, expireTimer: 5 });
  const all = ['soon', 'month', 'unread'];

  await vi.advanceTimersByTimeAsync(9999);
  expect(await whichAreLeft(...all)).toEqual(all);
  await vi.advanceTimersByTimeAsync(1);
  expect(await whichAreLeft(...all)).toEqual(['month', 'unread']);
  expect(deleteExternalMessageFiles).toHaveBeenCalledWith(expect.objectContaining({ id: 'soon' }));

  // Further ahead than a time-out can reach.
  await vi.advanceTimersByTimeAsync(30 * DAY_MS - 10_100);
  expect(await whichAreLeft(...all)).toEqual(['month', 'unread']);
  await vi.advanceTimersByTimeAsync(200);
  expect(await whichAreLeft(...all)).toEqual(['unread']);
});

test('reading a message starts its countdown, and the summary follows when it goes', async () => {
  await saveMessage({
    ...{ id: 'read', conversationId: alice, type: 'incoming', source: alice, body: 'secret' },
    ...{ expireTimer: 5, received_at: Date.now(), sent_at: Date.now(), unread: 1 },
  });
  get(alice).updateLastMessage();
  await vi.advanceTimersByTimeAsync(60_000);
  expect(get(alice).get('lastMessage')).toBe('secret');
  await get(alice).reading.markReadBouncy(Date.now());
  await vi.advanceTimersByTimeAsync(4900);
  expect(await whichAreLeft('read')).toEqual(['read']);
  await vi.advanceTimersByTimeAsync(200);
  expect(await whichAreLeft('read')).toEqual([]);
  await vi.advanceTimersByTimeAsync(1000);
  expect(get(alice).get('lastMessage')).not.toBe('secret');
});

test('after a sleep, expired messages go at the next look at the clock', async () => {
  await addMessage('slept through', 3600);
  await vi.advanceTimersByTimeAsync(2000);
  vi.setSystemTime(Date.now() + 7_200_000);
  await vi.advanceTimersByTimeAsync(10_000);
  expect(await whichAreLeft('slept through')).toEqual([]);
});

test('a message that a full disk keeps leaves the screen in time', async () => {
  await saveMessage({ id: 'kept', conversationId: alice });
  vi.spyOn(channels, 'discardMessages').mockRejectedValueOnce(new Error('disk is full'));
  await expect(removeExpiredMessage('kept', alice)).rejects.toThrow('disk is full');
  const payload = { conversationKey: alice, messageId: 'kept' };
  expect(actions).toContainEqual({ type: 'conversations/messageExpired', payload });
});

test('what was read by a clock that was ahead stays no longer than any other message', async () => {
  await addMessage('read ahead', 60);
  vi.setSystemTime(Date.now() - DAY_MS);
  handleTimestampOffset(Date.now(), node);
  await vi.advanceTimersByTimeAsync(60_000);
  expect(await whichAreLeft('read ahead')).toEqual(['read ahead']);
  await vi.advanceTimersByTimeAsync(12_000);
  expect(await whichAreLeft('read ahead')).toEqual([]);
  forgetNetwork();
});

test('a clock that is behind for a while takes no time from a message', async () => {
  await addMessage('read before', 3600);
  vi.setSystemTime(Date.now() - DAY_MS);
  handleTimestampOffset(Date.now() + DAY_MS, node);
  await vi.advanceTimersByTimeAsync(20_000);
  vi.setSystemTime(Date.now() + DAY_MS);
  await vi.advanceTimersByTimeAsync(3_500_000);
  expect(await whichAreLeft('read before')).toEqual(['read before']);
  forgetNetwork();
});

test('a message whose files cannot be deleted keeps nobody busy', async () => {
  vi.mocked(deleteExternalMessageFiles).mockRejectedValueOnce(new Error('busy'));
  await addMessage('stuck', 1);
  await addMessage('next', 3);
  await vi.advanceTimersByTimeAsync(1500);
  expect(deleteExternalMessageFiles).toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(3000);
  expect(await whichAreLeft('stuck', 'next')).toEqual([]);
});

test.each([
  ['ahead', 2],
  ['behind', -2],
])('what another device of ours sent goes in time where the clock is %s', (_name, hours) => {
  const networkTime = Date.now() - hours * 3_600_000;
  handleTimestampOffset(networkTime, node);
  const message = { conversationId: alice, messageHash: 'hash', sentAt: networkTime - 5000 };
  const { expirationStartTimestamp } = createSwarmMessageSentFromUs(message).attributes;
  expect(expirationStartTimestamp).toBe(Date.now() - 5000);
  forgetNetwork();
});

test('a countdown keeps its start when the message is read again', () => {
  const expirationStartTimestamp = Date.now() - 5000;
  const model = new MessageModel({
    ...{ conversationId: alice, expireTimer: 60, expirationStartTimestamp },
  });
  model.markReadNoCommit();
  expect(model.get('expirationStartTimestamp')).toBe(expirationStartTimestamp);
});
