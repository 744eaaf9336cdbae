import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import {
  actions,
  alice,
  bob,
  closeAccount,
  filesFolder,
  get,
  group,
  openAccount,
  room,
  us,
} from '../../../tests/support/conversations';
import { jobs, userFiles } from '../../../tests/support/page-connection';
import type { ConversationAttributes } from '../../data/conversation-record';
import { Data } from '../../data/data';
import type { ConversationModelProps } from '../../state/conversation-props';
import { ConversationModel } from './conversation';

const legacyGroup = `c7${'d'.repeat(64)}`;

beforeEach(async () => {
  await openAccount(
    { id: alice, type: 'private', active_at: 1 },
    { id: group, type: 'group', is_medium_group: true, name: 'Friends', members: [us, alice, us] },
    { id: room, type: 'group', groupAdmins: [us, us], members: [bob] },
  );
});
afterEach(closeAccount);

const contact = (attributes: Partial<ConversationAttributes> = {}) =>
  new ConversationModel({ id: bob, type: 'private', ...attributes });

const changes = () => jobs.filter(name => name === 'updateConversation').length;

test.each([
  [contact({ name: 'Bob', profileName: 'Bobby' }), 'Bob', 'Bobby'],
  [contact({ profileName: 'Bobby' }), 'Bobby ((...bbbbbb))', 'Bobby'],
  [contact(), bob, '(...bbbbbb)'],
  [new ConversationModel({ id: us, type: 'private' }), us, 'You'],
])('contacts are called by name, else by id', (conversation, title, short) => {
  expect(conversation.getTitle()).toBe(title);
  expect(conversation.getContactProfileNameOrShortenedPubKey()).toBe(short);
});

test('a new avatar leaves no file of the old one', async () => {
  const files = ['aa/old', 'aa/new'].map(path => `attachments.noindex/${path}`);
  for (const file of files) {
    userFiles.set(file, new Uint8Array());
  }
  await get(alice).setMivraProfile({ avatar: 'aa/old' });
  await get(alice).setMivraProfile({ avatar: 'aa/new' });
  await expect.poll(() => [...userFiles.keys()]).toEqual(files.slice(1));
});

test('a crash does not part a new avatar from its address, by which it would count as fetched', async () => {
  const store = vi.spyOn(Data, 'updateConversation');
  get(alice).set({ avatarPointer: 'https://a.example/new' });
  await get(alice).setMivraProfile({ avatar: 'aa/new' });
  expect(store.mock.calls[0]?.[0]).toMatchObject({
    avatarPointer: 'https://a.example/new',
    avatar: { path: 'aa/new' },
  });
  store.mockRestore();
});

test('what a full disk did not take is stored at the next try', async () => {
  const store = vi.spyOn(Data, 'updateConversation').mockRejectedValueOnce(new Error('disk full'));
  await expect(get(alice).setProfileName('Al')).rejects.toThrow('disk full');
  await get(alice).setProfileName('Al');
  expect(await Data.getConversationById(alice)).toMatchObject({ profileName: 'Al' });
  store.mockRestore();
});

test('groups have titles, but no contact name', () => {
  expect([get(group).getTitle(), get(room).getTitle()]).toEqual(['Friends', 'Unknown group']);
  expect(() => get(group).getContactProfileNameOrFullPubKey()).toThrow(
    'getContactProfileNameOrFullPubKey() cannot be called with a non private convo.',
  );
});

test.each([
  [{ avatar: 'https://a.example' }, 'https://a.example'],
  [{ avatar: { path: 'aa/aa' } }, `${filesFolder}/aa/aa`],
  [{ profileAvatar: { path: 'bb/bb' } }, `${filesFolder}/bb/bb`],
  [{ avatar: {} }, null],
])('the avatar of %j is at %s', (attributes, path) => {
  expect(contact(attributes).getAvatarPath()).toBe(path);
});

test('the record for the screens leaves out what says nothing', () => {
  expect(contact({ lastMessage: '' }).getConversationModelProps()).toStrictEqual({
    ...{ id: bob, type: 'private', activeAt: 0, isVynHolder: false, isPrivate: true },
  });
  expect(get(group).getConversationModelProps()).toMatchObject({ members: [us, alice] });
  const { members, ...inRoom } = get(room).getConversationModelProps();
  expect(members).toBeUndefined();
  expect(inRoom).toMatchObject({
    ...{ isGroup: true, isPublic: true, weAreAdmin: true, groupAdmins: [us], name: 'Unknown' },
  });
  expect(
    contact({
      ...{ triggerNotificationsFor: 'disabled', lastMessage: 'hi', lastMessageStatus: 'sent' },
      ...{ nickname: 'B', isPinned: 1, expireTimer: 5, unreadCount: 2, isApproved: true },
    }).getConversationModelProps(),
  ).toMatchObject({
    ...{ currentNotificationSetting: 'disabled', lastMessage: { status: 'sent', text: 'hi' } },
    ...{ hasNickname: true, isPinned: true, expireTimer: 5, unreadCount: 2, isApproved: true },
  });
});

test.each<[Partial<ConversationAttributes>, boolean, boolean]>([
  [{}, true, false],
  [{ isApproved: 1 }, false, true],
  [{ isApproved: 1, didApproveMe: 1 }, false, false],
])('%j: they ask us: %s, we ask them: %s', (attributes, isIncoming, isOutgoing) => {
  const conversation = contact(attributes);
  expect([conversation.isIncomingRequest(), conversation.isOutgoingRequest()]).toEqual([
    isIncoming,
    isOutgoing,
  ]);
});

test('admins are asked for by id', () => {
  expect(get(alice).isAdmin('')).toBe(false);
  expect(get(room).isAdmin(us)).toBe(true);
  expect(() => get(room).isAdmin('')).toThrow('isAdmin() pubKey is falsy');
});

describe('setters store what changes, and nothing else', () => {
  test.each<[string, (conversation: ConversationModel) => Promise<void>, number]>([
    ['approval', conversation => conversation.setIsApproved(true), 1],
    ['no approval', conversation => conversation.setIsApproved(false), 0],
    ['approval for later', conversation => conversation.setIsApproved(true, false), 0],
    ['a profile key', conversation => conversation.setProfileKey(Uint8Array.of(1, 255)), 1],
    ['an empty profile key', conversation => conversation.setProfileKey(new Uint8Array()), 0],
    ['a pin', conversation => conversation.setIsPinned(true), 1],
    ['the same admins', conversation => conversation.updateGroupAdmins([us]), 0],
    ['other admins', conversation => conversation.updateGroupAdmins([us, bob]), 1],
  ])('%s', async (_name, set, count) => {
    jobs.length = 0;
    await set(get(room));
    expect(changes()).toBe(count);
  });

  test('an approved conversation is not approved again after it was stored as 1', async () => {
    await get(alice).setIsApproved(true);
    jobs.length = 0;
    await get(alice).setIsApproved(true);
    expect(changes()).toBe(0);
  });
});

test('a nickname stands in for the name of the profile, and gives it back', async () => {
  const conversation = get(alice);
  await conversation.setMivraProfile({ displayName: 'Alice', avatar: 'aa/aa', avatarHash: 'h' });
  expect(conversation.attributes).toMatchObject({
    ...{ profileName: 'Alice', avatar: { path: 'aa/aa' }, avatarHash: 'h' },
  });
  await conversation.setNickname('  Al  ');
  expect(conversation.attributes).toMatchObject({
    ...{ nickname: 'Al', profileName: 'Al', name: 'Alice' },
  });
  await conversation.setNickname('   ');
  expect(conversation.getNickname()).toBeUndefined();
  expect(conversation.getProfileName()).toBe('Alice');
  // Notifications name the contact as they call themselves now.
  await conversation.setMivraProfile({ displayName: 'Alicia' });
  expect(conversation.getTitle()).toBe('Alicia');
  await get(group).setNickname('no');
  expect(get(group).getNickname()).toBeUndefined();
});

test('a nickname shows at once: the screens would hear of a second step only later', async () => {
  const store = vi.spyOn(Data, 'updateConversation');
  await get(alice).setNickname('Al');
  expect(store.mock.calls[0]?.[0]).toMatchObject({ nickname: 'Al', profileName: 'Al' });
  store.mockRestore();
});

test('the screens hear of a burst of changes twice: at once, and of the newest state at its end', async () => {
  await vi.advanceTimersByTimeAsync(2000);
  actions.length = 0;
  for (let i = 1; i <= 10; i += 1) {
    get(alice).set({ unreadCount: i });
    await get(alice).commit();
    await vi.advanceTimersByTimeAsync(20);
  }
  await vi.advanceTimersByTimeAsync(1000);
  const counts = actions.map(
    ({ payload }) => (payload as ConversationModelProps[])[0]?.unreadCount,
  );
  expect(counts).toEqual([1, 10]);
});

test('the summary tells the newest message, and of inactive conversations stays as it was', async () => {
  const conversation = get(alice);
  await conversation.addSingleIncomingMessage({ body: 'old', sent_at: 5, source: alice });
  await conversation.addSingleIncomingMessage({ body: 'new', sent_at: 6, source: alice });
  await vi.advanceTimersByTimeAsync(1000);
  expect(conversation.attributes).toMatchObject({ lastMessage: 'new', timestamp: 6 });
  jobs.length = 0;
  await conversation.updateLastMessage();
  await vi.advanceTimersByTimeAsync(1000);
  expect(jobs).toEqual(['getLastMessagesByConversation']);
  conversation.set({ active_at: 0, lastMessage: 'kept' });
  await conversation.updateLastMessage();
  expect(conversation.get('lastMessage')).toBe('kept');
});

test('jobs run one after another, also after one that failed or hangs', async () => {
  const ended: string[] = [];
  const run = (name: string, job: () => Promise<unknown>) =>
    get(alice)
      .queueJob(job)
      .then(() => ended.push(name))
      .catch(error => ended.push(String(error.message).slice(0, 12)));
  run('first', async () => expect(ended).toEqual([]));
  run('second', async () => {
    throw new Error('failed');
  });
  run('hangs', () => new Promise(() => {}));
  run('last', async () => {});
  await vi.advanceTimersByTimeAsync(179_000);
  expect(ended).toEqual(['first', 'failed']);
  await vi.advanceTimersByTimeAsync(1000);
  expect(ended).toEqual(['first', 'failed', 'conversation', 'last']);
});

test('a legacy group can neither be used nor left', async () => {
  const conversation = new ConversationModel({ id: legacyGroup, type: 'group' });
  await expect(conversation.leaveClosedGroup()).rejects.toThrow(
    'Legacy group are not supported anymore. You need to create this group again.',
  );
});

test('the contact types until they stop, write, or go silent', async () => {
  const isTyping = () => get(alice).getConversationModelProps().isTyping;
  get(alice).notifyTypingNoCommit({ isTyping: true, sender: alice });
  expect(isTyping()).toBe(true);
  get(alice).notifyTypingNoCommit({ isTyping: false, sender: alice });
  expect(isTyping()).toBeUndefined();
  get(alice).notifyTypingNoCommit({ isTyping: true, sender: alice });
  await vi.advanceTimersByTimeAsync(2000);
  actions.length = 0;
  await vi.advanceTimersByTimeAsync(13_000);
  expect(isTyping()).toBeUndefined();
  expect(actions).toHaveLength(1);
  get(group).notifyTypingNoCommit({ isTyping: true, sender: alice });
  expect(get(group).getConversationModelProps()).not.toHaveProperty('isTyping');
});

test('a notice in the list names the contact as soon as there is a name', async () => {
  await get(alice).addOutgoingApprovalMessage(Date.now());
  await vi.advanceTimersByTimeAsync(2000);
  await get(alice).setMivraProfile({ displayName: 'Alice' });
  await vi.advanceTimersByTimeAsync(2000);
  expect(get(alice).get('lastMessage')).toContain('Alice');
});
