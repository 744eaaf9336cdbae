import { afterEach, beforeEach, expect, test } from 'vitest';
import { alice, closeAccount, openAccount, surroundings } from '../../tests/support/conversations';
import { OpenGroupData } from '../data/open-groups';
import { getConversationController } from './conversations/controller';
import { approveConvoAndSendResponse, tellApprovals } from './conversations/message-requests';
import { recountUnread, removeAllV1OpenGroups } from './start-up';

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

test('what was read right before a crash counts as read', async () => {
  const room = getConversationController().getOrThrow(current);
  room.set({ unreadCount: 1 });
  await room.commit();
  await recountUnread();
  expect(room.get('unreadCount')).toBe(0);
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
