import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import germanTexts from '../../_locales/de/messages.json';
import { alice, closeAccount, openAccount, surroundings } from '../../tests/support/conversations';
import { DURATION } from '../core/constants';
import { setupi18n } from '../core/i18n';
import { Data } from '../data/data';
import { lastAvatarUploadTimestamp } from '../data/items';
import { OpenGroupData } from '../data/open-groups';
import type { MivraStore } from '../state/store';
import { uploadOurAvatar } from './actions/own-avatar';
import { getConversationController } from './conversations/controller';
import { approveConvoAndSendResponse, tellApprovals } from './conversations/message-requests';
import {
  recountUnread,
  removeAllV1OpenGroups,
  startMaintenance,
  translateLastMessages,
  triggerAvatarReUploadIfNeeded,
} from './start-up';

vi.mock('./actions/own-avatar', () => ({ uploadOurAvatar: vi.fn() }));
// The desktop's and the network's part of the maintenance.
vi.mock('./actions/vyn-verification', () => ({ checkLinkOnceOnline: () => () => {} }));
vi.mock('./attachments/file-server');
vi.mock('./calls/call-devices', () => ({ followDevices: () => () => {} }));
vi.mock('./calls/ringing', () => ({ ringForCalls: () => () => {} }));
vi.mock('../network/paths');
vi.mock('../network/pool-refresh');

const current = 'publicChat:1@http://rooms.test';
const old = 'publicChat:1@old.test';

beforeEach(async () => {
  await openAccount(
    { id: current, type: 'group' },
    { id: old, type: 'group' },
    { id: alice, type: 'private' },
  );
});
afterEach(closeAccount);

test('groups of the first version go, but no room that is only called like one', async () => {
  await OpenGroupData.saveV2OpenGroupRoom({
    conversationId: current,
    serverUrl: 'http://rooms.test',
    roomId: '1',
    serverPublicKey: 'ab',
  });
  await removeAllV1OpenGroups();
  const ids = getConversationController()
    .getConversations()
    .map(({ id }) => id);
  expect(ids).toContain(current);
  expect(ids).not.toContain(old);
});

test.each([
  ['13 days ago', -13, 0],
  ['15 days ago', -15, 1],
  ['by a clock that was years ahead', 1000, 1],
])('our avatar, uploaded %s, is uploaded again or not', async (_when, days, times) => {
  const value = Date.now() + days * DURATION.DAYS;
  await Data.createOrUpdateItem({ id: lastAvatarUploadTimestamp, value });
  await triggerAvatarReUploadIfNeeded();
  expect(uploadOurAvatar).toHaveBeenCalledTimes(times);
});

test('our avatar is uploaded again soon after a start without network', async () => {
  const end = startMaintenance({} as MivraStore);
  await vi.advanceTimersByTimeAsync(2 * DURATION.HOURS);
  expect(uploadOurAvatar).toHaveBeenCalled();
  end();
});

test('what was read right before a crash counts as read', async () => {
  const room = getConversationController().getOrThrow(current);
  room.set({ unreadCount: 1 });
  await room.commit();
  await recountUnread();
  expect(room.get('unreadCount')).toBe(0);
});

test('the list of chats tells in the language of today what happened last', async () => {
  const chat = getConversationController().getOrThrow(alice);
  chat.set({ active_at: 5 });
  const message = await chat.addSingleIncomingMessage({ sent_at: 5, source: alice });
  await message.markAsDeleted();
  await translateLastMessages();
  expect(chat.get('lastMessage')).toBe('This message has been deleted');
  globalThis.i18n = setupi18n('de', germanTexts);
  await translateLastMessages();
  expect(chat.get('lastMessage')).toBe('Diese Nachricht wurde gelöscht');
});

test('who was accepted right before a crash hears of it, and our other devices too', async () => {
  const answer = surroundings.sendMessageRequestResponse.mockReturnValueOnce(new Promise(() => {}));
  void approveConvoAndSendResponse(alice);
  await expect.poll(() => answer).toHaveBeenCalledOnce();
  answer.mockClear();
  getConversationController().reset();
  await getConversationController().load();
  await tellApprovals();
  await tellApprovals();
  expect(answer).toHaveBeenCalledExactlyOnceWith(alice, true);
  expect(surroundings.forceSyncConfigurationNowIfNeeded).toHaveBeenCalledOnce();
});
