import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import {
  actions,
  alice,
  bob,
  closeAccount,
  get,
  group,
  openAccount,
  room,
  surroundings,
  us,
} from '../../../tests/support/conversations';
import type { TestDatabase } from '../../../tests/support/database';
import { jobs, userFiles } from '../../../tests/support/page-connection';
import { openScreenStore } from '../../../tests/support/screen-store';
import { deferred } from '../../core/promises';
import { channels } from '../../data/channel';
import type { ConversationType } from '../../data/conversation-record';
import { Data } from '../../data/data';
import { OpenGroupData } from '../../data/open-groups';
import { getDraftForConversation, updateDraftForConversation } from '../../state/drafts';
import {
  addStagedAttachmentsInConversation,
  type StagedAttachment,
} from '../../state/staged-attachments';
import { BlockedNumberController } from './blocked-contacts';
import { deleteAllMessagesByConvoIdNoConfirmation, getConversationController } from './controller';
import { getMessageById } from './load-messages';
import { inMessageTurn } from './message-turns';
import { openConversationWithMessages } from './open-conversation';
import { getConversationUnsafe } from './registry';
import { saveMessage } from './save-messages';

const controller = getConversationController();
const legacyGroup = `c7${'d'.repeat(64)}`;

let database: TestDatabase;
beforeEach(async () => {
  database = await openAccount(
    { id: alice, type: 'private', active_at: 1, avatar: { path: 'aa/aa' } },
    { id: group, type: 'group', is_medium_group: true, active_at: 2 },
    { id: legacyGroup, type: 'group' },
    { id: room, type: 'group' },
  );
});
afterEach(closeAccount);

const storedIds = () => database.connection.prepare('SELECT id FROM conversations').pluck().all();

test('conversations come back at the next start, each with its summary', async () => {
  await get(alice).addSingleIncomingMessage({ body: 'hi', sent_at: 5, source: alice });
  get(alice).set({ lastMessage: null, nickname: 'Al' });
  await get(alice).commit();
  await expect(controller.load()).rejects.toThrow('ConversationController: Already loaded!');
  controller.reset();
  expect(() => controller.get(alice)).toThrow('needs complete initial fetch');
  expect(getConversationUnsafe(alice)).toBeUndefined();
  await controller.load();
  expect(get(alice).attributes).toMatchObject({ lastMessage: 'hi', profileName: 'Al' });
  expect(
    controller
      .getConversations()
      .map(({ id }) => id)
      .slice(0, 2),
  ).toEqual([group, alice]);
});

test('a new id becomes one conversation, which shows once it is stored', async () => {
  const [first, second] = [
    controller.getOrCreate(bob, 'private'),
    controller.getOrCreate(bob, 'private'),
  ];
  expect(second).toBe(first);
  expect(actions).toEqual([]);
  expect(await controller.getOrCreateAndWait({ key: bob }, 'group')).toBe(first);
  expect(actions).toMatchObject([
    { type: 'conversations/conversationAdded', payload: { id: bob } },
  ]);
  expect(storedIds()).toContain(bob);
  expect(controller.getOrCreate(group, 'private').isGroup()).toBe(true);
});

test('a conversation that could not be stored is tried again', async () => {
  vi.spyOn(Data, 'saveConversation').mockRejectedValueOnce(new Error('disk full'));
  await expect(controller.getOrCreateAndWait(bob, 'private')).rejects.toThrow('disk full');
  await controller.getOrCreateAndWait(bob, 'private');
  expect(storedIds()).toContain(bob);
});

test('ids and types are checked', async () => {
  expect(() => controller.getOrCreate(5 as never, 'private')).toThrow("'id' must be a string");
  expect(() => controller.getOrCreate(bob, 'other' as ConversationType)).toThrow(
    "'type' must be 'private' or 'group' got: 'other'",
  );
  await expect(controller.getOrCreateAndWait('', 'private')).rejects.toThrow('invalid id passed');
  expect(() => controller.getOrThrow(bob)).toThrow(`Conversation ${bob} does not exist`);
});

test('an emptied chat has no marks left', async () => {
  get(alice).set({ mentionedUs: true, unreadCount: 1, lastMessage: 'hi' });
  await deleteAllMessagesByConvoIdNoConfirmation(alice);
  expect(get(alice).attributes).toMatchObject({
    ...{ mentionedUs: false, unreadCount: 0, lastMessage: null },
  });
});

test('what arrives while a chat is emptied goes with the rest, or shows and counts', async () => {
  const store = openScreenStore();
  await openConversationWithMessages({ conversationKey: alice });
  const receive = () =>
    get(alice).addSingleIncomingMessage({ body: 'hi', unread: 1, sent_at: 5, source: alice });
  await receive();
  const emptying = deleteAllMessagesByConvoIdNoConfirmation(alice);
  await receive();
  await emptying;
  const left = await Data.getMessageCount();
  expect(left).toBeLessThan(2);
  expect(get(alice).get('unreadCount')).toBe(left);
  expect(store.getState().conversations.messages).toHaveLength(left);
});

test.each([
  ['is deleted', (id: string) => get(alice).removeMessage(id)],
  ['is taken back', async (id: string) => (await getMessageById(id))?.markAsDeleted()],
])(
  'nothing tells the text of a message that %s, though the program ends right then',
  async (_how, remove) => {
    const readSummary = async () => (await Data.getConversationById(alice))?.lastMessage;
    const draft = { body: 'secret', sent_at: 5, source: alice };
    const { id } = await get(alice).addSingleIncomingMessage(draft);
    await expect.poll(readSummary).toBe('secret');
    await remove(id);
    expect(await readSummary()).not.toBe('secret');
  },
);

test.each([
  ['was deleted', (id: string) => get(alice).removeMessage(id)],
  ['went with its chat', () => deleteAllMessagesByConvoIdNoConfirmation(alice)],
])(
  'a message that changed right before it %s does not come back to the screens',
  async (_, remove) => {
    const { getState } = openScreenStore();
    await openConversationWithMessages({ conversationKey: alice });
    const draft = { body: 'hi', sent_at: 5, source: alice };
    const message = await get(alice).addSingleIncomingMessage(draft);
    // The first change is told at once, the next one later.
    await message.updateMessageHash('first');
    await message.updateMessageHash('second');
    expect(getState().conversations.messages).toHaveLength(1);
    await remove(message.id);
    await vi.advanceTimersByTimeAsync(5000);
    expect(getState().conversations.messages).toEqual([]);
  },
);

test('a deleted contact leaves nothing behind', async () => {
  await get(alice).addSingleIncomingMessage({ body: 'hi', sent_at: 5, source: alice });
  actions.length = 0;
  userFiles.set('attachments.noindex/aa/aa', new Uint8Array());
  userFiles.set('attachments.noindex/bb/bb', new Uint8Array());
  vi.spyOn(channels, 'removeConversation').mockRejectedValueOnce(new Error('disk full'));
  await expect(controller.deleteContact(alice)).rejects.toThrow('disk full');
  await controller.deleteContact(alice);
  await controller.deleteContact(alice);
  expect(controller.get(alice)).toBeUndefined();
  expect(storedIds()).not.toContain(alice);
  expect(await Data.getMessageCount()).toBe(0);
  expect([...userFiles.keys()]).toEqual(['attachments.noindex/bb/bb']);
  // The first one empties the lists of calls and of what was found.
  expect(actions).toMatchObject([
    { type: 'conversations/conversationReset', payload: alice },
    { type: 'conversations/conversationRemoved', payload: alice },
  ]);
});

test('what was written to a deleted contact, and not sent, does not come back with them', async () => {
  const { dispatch, getState } = openScreenStore();
  const photo = { fileName: 'a.jpg', url: '' } as StagedAttachment;
  dispatch(addStagedAttachmentsInConversation({ conversationKey: alice, newAttachments: [photo] }));
  updateDraftForConversation({ conversationKey: alice, draft: 'Never mind' });
  await controller.deleteContact(alice);
  expect(getDraftForConversation(alice)).toBe('');
  expect(getState().stagedAttachments.stagedAttachments[alice]).toBeUndefined();
});

test('who was busy with a deleted contact changes nothing once the contact writes again', async () => {
  const { getState } = openScreenStore();
  const deleted = get(alice);
  // The first change is told at once, the next one later.
  await deleted.setNickname('A');
  await deleted.setNickname('Al');
  await controller.deleteContact(alice);
  await controller.getOrCreateAndWait(alice, 'private');
  // As when a picture of their profile has come at last.
  deleted.set({ isApproved: true });
  await deleted.setNickname('Al');
  await vi.advanceTimersByTimeAsync(1000);
  expect(await Data.getConversationById(alice)).toMatchObject({ isApproved: false });
  expect(getState().conversations.conversationLookup[alice]?.hasNickname).toBeUndefined();
});

test('a contact who writes while their long chat is being deleted has a new one, which shows', async () => {
  const { getState } = openScreenStore();
  const { removeConversation } = channels;
  const removing = vi.spyOn(channels, 'removeConversation').mockImplementationOnce(async id => {
    await removeConversation(id);
    await controller.getOrCreateAndWait(alice, 'private');
  });
  await controller.deleteContact(alice);
  removing.mockRestore();
  expect(storedIds()).toContain(alice);
  expect(getState().conversations.conversationLookup).toHaveProperty([alice]);
});

test('a contact who writes right before they are deleted is met, and goes', async () => {
  const others = deferred<void>();
  void inMessageTurn(() => others.promise);
  const deleting = controller.deleteContact(alice);
  await vi.advanceTimersByTimeAsync(100);
  const [meeting] = await Promise.allSettled([controller.getOrCreateAndWait(alice, 'private')]);
  others.resolve();
  await deleting;
  expect(meeting.status).toBe('fulfilled');
  expect([storedIds().includes(alice), controller.get(alice)]).toEqual([false, undefined]);
});

test('a contact who could not be deleted is still there, though they wrote meanwhile', async () => {
  vi.spyOn(channels, 'removeConversation').mockImplementationOnce(async () => {
    controller.getOrCreate(alice, 'private');
    throw new Error('disk full');
  });
  const stored = get(alice);
  await expect(controller.deleteContact(alice)).rejects.toThrow('disk full');
  await vi.advanceTimersByTimeAsync(100);
  expect(controller.get(alice)).toBe(stored);
});

async function saveAndRemoveMessage(): Promise<void> {
  await saveMessage({ id: 'm1', conversationId: alice, attachments: [{ path: 'bb/bb' }] });
  await get(alice).removeMessage('m1');
}

test.each([
  ['contact', 'conversationRemoved', () => controller.deleteContact(alice)],
  ['message', 'messageDeleted', saveAndRemoveMessage],
])(
  'a deleted %s leaves the screens also when its file cannot be deleted',
  async (_, type, remove) => {
    vi.spyOn(userFiles, 'delete').mockImplementationOnce(() => {
      throw new Error('no access');
    });
    await remove();
    expect(actions.map(action => action.type)).toContain(`conversations/${type}`);
  },
);

test('groups and rooms that are deleted are left, and a room that stays goes on', async () => {
  await OpenGroupData.saveV2OpenGroupRoom({
    ...{
      serverUrl: 'http://rooms.test',
      roomId: 'main',
      conversationId: room,
      serverPublicKey: 'a',
    },
  });
  vi.spyOn(channels, 'removeConversation').mockRejectedValueOnce(new Error('disk full'));
  await expect(controller.deleteContact(room)).rejects.toThrow('disk full');
  expect(surroundings.removeRoomFromPolledRooms).not.toHaveBeenCalled();
  await controller.deleteContact(group);
  await controller.deleteContact(room);
  await expect(controller.deleteContact(legacyGroup)).rejects.toThrow('not supported anymore');
  expect(surroundings.leaveClosedGroup).toHaveBeenCalledExactlyOnceWith(group);
  expect(surroundings.removeRoomFromPolledRooms).toHaveBeenCalledOnce();
  expect(await OpenGroupData.getV2OpenGroupRoom(room)).toBeNull();
  expect(storedIds().toSorted()).toEqual([us, alice, legacyGroup]);
});

test('hundreds of strangers are blocked together in a few writes', async () => {
  const ids = Array.from({ length: 300 }, (_, number) => `c7${String(number).padStart(64, '0')}`);
  jobs.length = 0;
  await Promise.all(ids.map(BlockedNumberController.block));
  expect(jobs.filter(name => name === 'createOrUpdateItem').length).toBeLessThan(5);
  expect((await Data.getItemById('blocked'))?.value).toEqual(ids);
});

test('the block list outlives a restart, and keeps contacts and groups apart', async () => {
  await BlockedNumberController.block(alice.toUpperCase().replace('C7', 'c7'));
  await BlockedNumberController.block(us);
  await BlockedNumberController.blockGroup(group);
  await expect(BlockedNumberController.block('nobody')).rejects.toThrow('Invalid pubkey string');
  BlockedNumberController.reset();
  expect(BlockedNumberController.isBlocked(alice)).toBe(false);
  expect(await BlockedNumberController.isBlockedAsync(alice)).toBe(true);
  expect(await BlockedNumberController.isBlockedAsync(us)).toBe(false);
  expect([get(alice).isBlocked(), get(group).isBlocked(), get(us).isBlocked()]).toEqual([
    true,
    true,
    false,
  ]);
  expect(BlockedNumberController.isBlocked(group)).toBe(false);
  expect(BlockedNumberController.getBlockedGroups()).toEqual([group]);

  await vi.advanceTimersByTimeAsync(1000);
  actions.length = 0;
  await BlockedNumberController.unblockAll([alice, bob]);
  expect((await Data.getItemById('blocked'))?.value).toEqual([us]);
  expect(actions).toMatchObject([{ payload: [{ id: alice }] }]);
});
