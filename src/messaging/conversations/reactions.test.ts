import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import {
  alice,
  bob,
  closeAccount,
  get,
  group,
  openAccount,
  surroundings,
  us,
} from '../../../tests/support/conversations';
import { getToastIds } from '../../../tests/support/screen-store';
import { deferred } from '../../core/promises';
import { getRecentReactions } from '../../data/item-store';
import { BlockedNumberController } from './blocked-contacts';
import { getMessageById } from './load-messages';
import {
  handleMessageReaction,
  handleOpenGroupMessageReactions,
  sendMessageReaction,
} from './reactions';

const SENT_AT = 5;
let messageId: string;

beforeEach(async () => {
  await openAccount(
    { id: alice, type: 'private', isApproved: true },
    { id: bob, type: 'private' },
    { id: group, type: 'group', is_medium_group: true },
  );
  const draft = { body: 'hi', sent_at: SENT_AT, source: alice };
  messageId = (await get(alice).addSingleIncomingMessage(draft)).id;
});
afterEach(closeAccount);

const readReacts = async () => (await getMessageById(messageId))?.get('reacts');
const react = (
  sender: string,
  emoji: string,
  action = 0,
  messageHash = 'hash',
  conversationId = alice,
) =>
  handleMessageReaction(
    { id: SENT_AT, author: sender, emoji, action },
    { sender, conversationId, messageHash },
  );

test('an emoji picked twice goes again; another one takes its place', async () => {
  expect(await sendMessageReaction(messageId, '😂')).toEqual({
    ...{ id: SENT_AT, author: us, emoji: '😂', action: 0 },
  });
  expect(await readReacts()).toEqual({ '😂': { count: 1, index: 0, senders: { [us]: '' } } });
  await sendMessageReaction(messageId, '😡');
  expect(await readReacts()).toEqual({ '😡': { count: 1, index: 1, senders: { [us]: '' } } });
  expect(await sendMessageReaction(messageId, '😡')).toMatchObject({ action: 1 });
  expect(await readReacts()).toBeUndefined();
  // Each goes to the contact and to our other devices.
  expect(surroundings.sendChatMessage).toHaveBeenCalledTimes(8);
  expect(getRecentReactions()).toEqual(['😡', '😂', '🥰', '😢', '😮', '😈']);
});

test.each([
  ['two emoji at once', ['😂', '😡'], ['😡']],
  ['the same one twice', ['😂', '😂'], []],
])('whoever picks %s has at most one', async (_name, picked, left) => {
  await Promise.all(picked.map(emoji => sendMessageReaction(messageId, emoji)));
  expect(Object.keys((await readReacts()) ?? {})).toEqual(left);
});

test('emoji on a message of ours show at once, and leave after it', async () => {
  const ours = await get(alice).addSingleOutgoingMessage({ body: 'hi', sent_at: SENT_AT + 1 });
  messageId = ours.id;
  const upload = deferred<void>();
  get(alice).queueSend(() => upload.promise);
  const sending = [sendMessageReaction(messageId, '😂')];
  await expect.poll(() => readReacts()).toHaveProperty('😂');
  sending.push(sendMessageReaction(messageId, '😡'));
  await expect.poll(async () => Object.keys((await readReacts()) ?? {})).toEqual(['😡']);
  expect(surroundings.sendChatMessage).not.toHaveBeenCalled();
  upload.resolve();
  await Promise.all(sending);
  const sent = surroundings.sendChatMessage.mock.calls.filter(([, { to }]) => to === 'contact');
  expect(sent.map(([{ reaction }]) => [reaction?.emoji, reaction?.action])).toEqual([
    ['😂', 0],
    ['😂', 1],
    ['😡', 0],
  ]);
});

test.each([
  ['others wrote', 'incoming'],
  ['was sent before', 'outgoing'],
])(
  'an emoji on what %s waits for no upload, which the program may not outlive',
  async (_name, type) => {
    if (type === 'outgoing') {
      const draft = { body: 'hi', sent_at: SENT_AT + 1, sent: true };
      messageId = (await get(alice).addSingleOutgoingMessage(draft)).id;
    }
    get(alice).queueSend(() => deferred<void>().promise);
    sendMessageReaction(messageId, '😂');
    await expect.poll(() => surroundings.sendChatMessage.mock.calls).toHaveLength(2);
  },
);

test('an emoji that comes back stands last', async () => {
  await react(bob, '😂');
  await react(alice, '😡');
  await react(bob, '😂', 1);
  await react(bob, '😂');
  expect(await readReacts()).toMatchObject({ '😡': { index: 1 }, '😂': { index: 2, count: 1 } });
});

test('duplicates, and what was never there, change nothing', async () => {
  await react(alice, '😂', 0, '');
  await react(alice, '😂', 0, 'copy');
  expect(await react(alice, '😂', 0, 'again')).toBeUndefined();
  await react(bob, '😡', 1);
  expect(await readReacts()).toEqual({
    '😂': { count: 1, index: 0, senders: { [alice]: 'copy' } },
  });
  expect(await react(bob, '')).toBeUndefined();
});

test('a reaction reaches only messages of the conversation that carried it', async () => {
  expect(await react(bob, '😂', 0, 'hash', bob)).toBeUndefined();
  const other = await get(group).addSingleIncomingMessage({ sent_at: SENT_AT, source: bob });
  expect((await react(bob, '😂', 0, 'hash', group))?.id).toBe(other.id);
  expect(await readReacts()).toBeUndefined();
});

test("a post of a room has the reactions of its server's summary", async () => {
  const post = { conversationId: group, serverId: 7 };
  const { id } = await get(group).addSingleIncomingMessage({
    sent_at: 9,
    source: bob,
    serverId: 7,
  });
  const readPost = async () => (await getMessageById(id))?.get('reacts');

  const summary = { '%F0%9F%98%82': { count: 9, index: 2, reactors: [alice, bob] } };
  expect((await handleOpenGroupMessageReactions(summary, post))?.id).toBe(id);
  expect(await readPost()).toEqual({
    '😂': { count: 9, index: 2, senders: { [alice]: '7', [bob]: '7' } },
  });
  await handleOpenGroupMessageReactions({}, post);
  expect(await readPost()).toBeUndefined();
  const elsewhere = { ...post, conversationId: alice };
  expect(await handleOpenGroupMessageReactions(summary, elsewhere)).toBeUndefined();
});

test('nobody fills a message with emoji', async () => {
  const emoji = Array.from({ length: 50 }, (_, index) => String.fromCodePoint(0x1f600 + index));
  for (const one of emoji) {
    await react(alice, one);
  }
  await react(bob, '😂');
  expect(Object.keys((await readReacts()) ?? {})).toHaveLength(20);
  expect(await readReacts()).toMatchObject({ '😂': { count: 2 } });
});

test('what was taken back gets no reaction any more', async () => {
  await (await getMessageById(messageId))?.markAsDeleted();
  await react(alice, '😂');
  expect(await readReacts()).toBeUndefined();
});

test('an emoji may have any name', async () => {
  await react(bob, 'constructor');
  await react(alice, 'constructor');
  expect((await readReacts())?.constructor).toMatchObject({ count: 2 });
});

test('no more than twenty a minute', async () => {
  await vi.advanceTimersByTimeAsync(120_000);
  for (let i = 0; i < 20; i += 1) {
    expect(await sendMessageReaction(messageId, '😂')).toBeDefined();
  }
  expect(await sendMessageReaction(messageId, '😂')).toBeUndefined();
  await vi.advanceTimersByTimeAsync(60_000);
  expect(await sendMessageReaction(messageId, '😂')).toBeDefined();
});

test('strangers get no reaction', async () => {
  const { id } = await get(bob).addSingleIncomingMessage({ sent_at: 6, source: bob });
  expect(await sendMessageReaction(id, '😂')).toBeUndefined();
});

test.each([
  ['a contact whom we blocked', alice, () => BlockedNumberController.block(alice), 'unblockToSend'],
  ['a group that we left', group, async () => get(group).set({ left: true }), 'youLeftTheGroup'],
])('%s gets no reaction, and we hear why', async (_name, conversationId, prepare, toast) => {
  const { id } = await get(conversationId).addSingleIncomingMessage({ sent_at: 6, source: alice });
  await prepare();
  expect(await sendMessageReaction(id, '😂')).toBeUndefined();
  expect(surroundings.sendChatMessage).not.toHaveBeenCalled();
  expect(getToastIds()).toContain(toast);
});
