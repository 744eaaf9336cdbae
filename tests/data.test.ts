/** The page's data interface on the main process's database, with nothing but the desktop left out between them. */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { OstrelService } from '../src/core/schema';
import { initData } from '../src/data/channel';
import { Data } from '../src/data/data';
import { getNumber, getRecentReactions, Storage, setLocalPubKey } from '../src/data/item-store';
import { OpenGroupData } from '../src/data/open-groups';
import { getPendingMessages, savePendingMessages } from '../src/data/pending-messages';
import { Registration } from '../src/data/registration';
import { recordHandlers, updateExpiringMessagesCheck } from '../src/data/surroundings';
import { initializeSqlChannel } from '../src/main/database/channel';
import type { Pushes } from '../src/shell/catalogue';
import { type PageFrame, packFrame, unpackFrame } from '../src/shell/frames';
import { createMessageRouter } from '../src/shell/main/messages';
import type { AppWindow } from '../src/shell/main/shell';
import { openTestDatabase, type TestDatabase } from './support/database';

const router = createMessageRouter();
initializeSqlChannel(router, { userDataPath: '/data', eraseConfiguration: () => {} });

const page = vi.hoisted(() => ({ jobs: [] as string[] }));
vi.mock('../src/shell/page/connection', () => {
  const listeners = new Map<string, (...args: unknown[]) => void>();
  const mainWindow = {
    page: 'main',
    push: (name: keyof Pushes, ...args: unknown[]) => {
      const [, , received] = unpackFrame<PageFrame>(packFrame([0, name, args]));
      queueMicrotask(() => listeners.get(name)?.(...received));
    },
  } as unknown as AppWindow;
  return {
    onPush: (name: string, listener: () => void) => listeners.set(name, listener),
    send: (name: string, ...args: unknown[]) => {
      page.jobs.push(String(args[1]));
      const [, , received] = unpackFrame<PageFrame>(packFrame([0, name, args]));
      router.call(mainWindow, name, received);
    },
  };
});

let database: TestDatabase;
beforeEach(() => {
  initData();
  database = openTestDatabase();
  page.jobs = [];
});
afterEach(() => {
  Storage.reset();
  database.end();
});

test('items come back as they went: bytes, null and absent fields', async () => {
  const keys = { pubKey: Uint8Array.of(0xc7, 1), privKey: Uint8Array.of(2, 3) };
  await Storage.fetch();
  await Storage.put('identityKey', keys);
  await Storage.put('nothing', null);
  await Data.createOrUpdateItem({ id: 'more', value: true, timestamp: 5, absent: undefined });
  expect(database.connection.prepare('SELECT json FROM items').pluck().all()).toEqual([
    '{"id":"identityKey","value":{"pubKey":"xwE=","privKey":"AgM="}}',
    '{"id":"nothing","value":null}',
    '{"id":"more","value":true,"timestamp":5}',
  ]);
  expect(Storage.get('identityKey')).toEqual(keys);
  await Storage.fetch();
  expect(Storage.get('identityKey')).toEqual(keys);
  expect(Storage.get('nothing', 'default')).toBeNull();
  expect(Storage.get('no item', 'default')).toBe('default');
  expect(await Data.getItemById('more')).toStrictEqual({ id: 'more', value: true, timestamp: 5 });
  expect(await Data.getItemById('no item')).toBeNull();
  await expect(Data.createOrUpdateItem({ id: '', value: 1 })).rejects.toThrow('truthy id');
  await expect(Storage.put('a', undefined)).rejects.toThrow('Tried to store undefined');
});

test('pending messages come back as they went', async () => {
  const message = {
    identifier: 'm1',
    plainTextBuffer: Uint8Array.of(0, 255),
    device: 'c7',
    ttl: 1000,
    encryption: OstrelService.Envelope.Type.MIVRA_MESSAGE,
  };
  expect(await getPendingMessages()).toEqual([]);
  await savePendingMessages([message]);
  expect((await Data.getItemById('pendingMessages'))?.value).toBe(
    '[{"identifier":"m1","plainTextBuffer":[0,255],"device":"c7","ttl":1000,"encryption":6}]',
  );
  expect(await getPendingMessages()).toEqual([message]);
});

test.each(['[{"identifier":"m1","plainText', '{}', '[null]'])(
  'pending messages that cannot be read, as %j, are set aside and stop nothing',
  async value => {
    await Data.createOrUpdateItem({ id: 'pendingMessages', value });
    expect(await getPendingMessages()).toEqual([]);
    expect((await Data.getAllItems()).map(item => item.value)).toEqual(['[]', value]);
  },
);

test('whoever waits for the item store is called once it is there, in order', async () => {
  const calls: number[] = [];
  Storage.onready(() => calls.push(1));
  Storage.onready(() => calls.push(2));
  database.connection.exec('ALTER TABLE items RENAME TO elsewhere');
  await expect(Storage.fetch()).rejects.toThrow('no such table');
  expect(calls).toEqual([]);
  database.connection.exec('ALTER TABLE elsewhere RENAME TO items');
  await Storage.fetch();
  Storage.onready(() => calls.push(3));
  expect(calls).toEqual([1, 2, 3]);
});

test('what the items say about the account', async () => {
  await Storage.fetch();
  expect([getNumber(), Registration.isDone(), Registration.everDone()]).toEqual([
    undefined,
    false,
    false,
  ]);
  await setLocalPubKey('c7abc');
  await Registration.markDone();
  expect([getNumber(), Registration.isDone(), Registration.everDone()]).toEqual([
    'c7abc',
    true,
    true,
  ]);
  await Registration.remove();
  expect([Registration.isDone(), Registration.everDone()]).toEqual([false, true]);
  await Storage.put('chromiumRegistrationDone', true);
  expect(Registration.isDone()).toBe(false);
  await Storage.put('recent_reactions', '');
  expect(getRecentReactions()).toHaveLength(6);
});

test('messages are cleaned on their way in, and their files go after them', async () => {
  const cleanUpMessage = vi.fn(async ({ id }: { id: string }) => {
    expect(await Data.getMessageById(id)).toBeNull();
  });
  recordHandlers.fill({ ...recordHandlers.get(), cleanUpMessage });
  const rearm = vi.fn();
  updateExpiringMessagesCheck.fill(rearm);

  expect(await Data.saveMessage({ id: 'm1', conversationId: 'c7', sent: true })).toBe('m1');
  expect(rearm).toHaveBeenCalledOnce();
  expect(await Data.getMessageById('m1', true)).toEqual({
    ...{ id: 'm1', conversationId: 'c7', sent: 1 },
    skipTimerInit: true,
  });
  await Data.removeMessage('m1');
  await Data.removeMessage('never stored');
  expect(cleanUpMessage).toHaveBeenCalledOnce();
});

test('messages that begin their countdowns together get an end, and the alarm is set', async () => {
  const rearm = vi.fn();
  updateExpiringMessagesCheck.fill(rearm);
  const countdown = { expireTimer: 60, expirationStartTimestamp: 1000 };
  await Data.saveMessages([{ id: 'm1', conversationId: 'c7', ...countdown }]);
  expect(await Data.getNextExpiringMessage()).toMatchObject([{ id: 'm1', expires_at: 61_000 }]);
  expect(rearm).toHaveBeenCalledOnce();
});

test('a long conversation is emptied in batches', async () => {
  const cleanUpMessage = vi.fn(async () => {});
  recordHandlers.fill({ ...recordHandlers.get(), cleanUpMessage });
  await Data.saveMessages(
    Array.from({ length: 1001 }, (_, i) => ({ id: `m${i}`, conversationId: 'c7' })),
  );
  await Data.saveMessage({ id: 'other', conversationId: 'c7other' });
  page.jobs = [];
  await Data.removeAllMessagesInConversation('c7');
  expect(page.jobs.filter(name => name === 'removeMessage')).toHaveLength(3);
  expect(cleanUpMessage).toHaveBeenCalledTimes(1001);
  expect(await Data.getMessageCount()).toBe(1);
});

test('a conversation is stored without what passes, and its files go after it', async () => {
  const cleanUpConversation = vi.fn(async () => {});
  recordHandlers.fill({ ...recordHandlers.get(), cleanUpConversation });
  const conversation = { id: 'c7', type: 'private', isApproved: true, isOnline: true } as const;
  await Data.saveConversation(conversation);
  expect(await Data.getConversationById('c7')).toEqual({
    id: 'c7',
    type: 'private',
    isApproved: true,
  });
  await Data.updateConversation({ ...conversation });
  expect(await Data.getAllConversations()).toMatchObject([{ id: 'c7', isApproved: 1 }]);
  await Data.removeConversation('c7');
  expect(cleanUpConversation).toHaveBeenCalledOnce();
  expect(await Data.getConversationById('c7')).toBeUndefined();
});

test('rooms are checked before they are asked for or stored', async () => {
  const conversationId = 'publicChat:main@http://rooms.test';
  const room = {
    serverUrl: 'http://rooms.test',
    roomId: 'main',
    conversationId,
    serverPublicKey: 'aa',
  };
  await OpenGroupData.saveV2OpenGroupRoom(room);
  expect(await OpenGroupData.getV2OpenGroupRoom(conversationId)).toEqual(room);
  expect(await OpenGroupData.getAllV2OpenGroupRooms()).toEqual(new Map([[conversationId, room]]));
  page.jobs = [];
  await OpenGroupData.opengroupRoomsLoad();
  await OpenGroupData.opengroupRoomsLoad();
  expect(page.jobs).toEqual(['getAllV2OpenGroupRooms']);
  page.jobs = [];
  await expect(OpenGroupData.getV2OpenGroupRoom('c7')).rejects.toThrow('not a valid v2 id: c7');
  await expect(OpenGroupData.saveV2OpenGroupRoom({ ...room, serverPublicKey: '' })).rejects.toThrow(
    'Cannot save v2 room, invalid data',
  );
  expect(page.jobs).toEqual([]);
});

test('the key of the attachment files is made once', async () => {
  await Storage.fetch();
  await Data.generateAttachmentKeyIfEmpty();
  const key = Storage.get('local_attachment_encrypted_key');
  expect(key).toMatch(/^[0-9a-f]{64}$/);
  await Data.generateAttachmentKeyIfEmpty();
  expect(Storage.get('local_attachment_encrypted_key')).toBe(key);
});

test('the pool of service nodes is kept as text', async () => {
  expect(await Data.getSnodePoolFromDb()).toBeNull();
  await Data.updateSnodePoolOnDb('[{"port":1}]');
  expect(await Data.getSnodePoolFromDb()).toEqual([{ port: 1 }]);
});
