import { afterEach, beforeEach, expect, test } from 'vitest';
import { openTestDatabase, type TestDatabase } from '../../../tests/support/database';
import { jobs } from '../../../tests/support/page-connection';
import { PubKey } from '../../core/pubkey';
import { OstrelService } from '../../core/schema';
import { initData } from '../../data/channel';
import { ClosedGroupEncryptionPairReplyMessage } from './messages/closed-group-control';
import { ClosedGroupVisibleMessage } from './messages/closed-group-message';
import { ExpirationTimerUpdateMessage, UnsendMessage } from './messages/control-messages';
import { VisibleMessage } from './messages/visible-message';
import { PendingMessageCache } from './pending-message-cache';
import { MessageUtils } from './raw-message';

const ALICE = new PubKey(`c7${'a1'.repeat(32)}`);
const GROUP = new PubKey(`c7${'d3'.repeat(32)}`);
const { CLOSED_GROUP_MESSAGE, MIVRA_MESSAGE } = OstrelService.Envelope.Type;
const timestamp = 1_700_000_000_000;

let database: TestDatabase;
beforeEach(() => {
  initData();
  database = openTestDatabase();
});
afterEach(() => database.end());

const text = (body: string) => new VisibleMessage({ timestamp, body, identifier: body });

test('what is pending outlives a restart, in its order', async () => {
  const cache = new PendingMessageCache();
  await cache.add(ALICE, text('one'));
  await cache.add(GROUP, text('one'));
  const two = await cache.add(ALICE, text('two'));
  await cache.add(ALICE, text('three'));
  await cache.add(ALICE, text('one'));
  expect(await cache.remove(two)).toHaveLength(3);
  expect(await cache.remove(two)).toBeUndefined();

  const restarted = new PendingMessageCache();
  const ofAlice = await restarted.getForDevice(ALICE);
  expect(ofAlice.map(({ identifier }) => identifier)).toEqual(['one', 'three']);
  expect(ofAlice[0]?.plainTextBuffer).toEqual(new Uint8Array(text('one').plainTextBuffer()));
  expect(await restarted.getDevices()).toEqual([ALICE, GROUP]);

  const another = new PendingMessageCache();
  // They may just be read.
  await Promise.all([another.getAllPending(), another.clear()]);
  expect(await another.getAllPending()).toEqual([]);
  expect(await new PendingMessageCache().getAllPending()).toEqual([]);
});

test('messages that come together are stored in one step', async () => {
  const cache = new PendingMessageCache();
  await cache.getForDevice(ALICE);
  jobs.length = 0;
  await Promise.all(Array.from({ length: 50 }, (_, number) => cache.add(ALICE, text(`${number}`))));
  expect(jobs).toHaveLength(1);
  expect(await new PendingMessageCache().getForDevice(ALICE)).toHaveLength(50);
});

test('a message that could not be stored is not pending', async () => {
  const cache = new PendingMessageCache();
  await cache.getForDevice(ALICE);
  database.connection.exec('ALTER TABLE items RENAME TO hidden');
  await expect(cache.add(ALICE, text('lost'))).rejects.toThrow('items');
  database.connection.exec('ALTER TABLE hidden RENAME TO items');
  await cache.add(ALICE, text('kept'));
  expect(await new PendingMessageCache().getForDevice(ALICE)).toMatchObject([
    { identifier: 'kept' },
  ]);
});

const group = { timestamp, groupId: GROUP };
const encryptedKeyPairs = [{ publicKey: ALICE.toArray(), encryptedKeyPair: Uint8Array.of(1) }];

test.each([
  [text('one'), false, MIVRA_MESSAGE],
  [text('one'), true, CLOSED_GROUP_MESSAGE],
  [new UnsendMessage({ timestamp, author: ALICE.key }), true, CLOSED_GROUP_MESSAGE],
  [new ExpirationTimerUpdateMessage({ timestamp }), false, MIVRA_MESSAGE],
  [new ExpirationTimerUpdateMessage(group), false, CLOSED_GROUP_MESSAGE],
  [
    new ClosedGroupVisibleMessage({ chatMessage: text('one'), groupId: GROUP }),
    false,
    CLOSED_GROUP_MESSAGE,
  ],
  [new ClosedGroupEncryptionPairReplyMessage({ ...group, encryptedKeyPairs }), true, MIVRA_MESSAGE],
])('%o, for a group: %s, is sealed as type %i', (message, isGroup, type) => {
  expect(MessageUtils.toRawMessage(ALICE, message, isGroup).encryption).toBe(type);
});
