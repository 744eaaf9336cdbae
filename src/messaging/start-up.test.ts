import { afterEach, beforeEach, expect, test } from 'vitest';
import { closeAccount, openAccount } from '../../tests/support/conversations';
import { OpenGroupData } from '../data/open-groups';
import { getConversationController } from './conversations/controller';
import { recountUnread, removeAllV1OpenGroups } from './start-up';

const current = 'publicChat:1@http://rooms.test';
const old = 'publicChat:1@old.test';

beforeEach(async () => {
  await openAccount({ id: current, type: 'group' }, { id: old, type: 'group' });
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
