import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import {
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
import { getToastIds } from '../../../tests/support/screen-store';
import { OpenGroupData } from '../../data/open-groups';
import { closeToast } from '../../state/toasts';
import { createClosedGroup } from '../groups/create-group';
import { initiateClosedGroupUpdate } from '../groups/update-group';
import { inviteContacts } from './invite-contacts';
import { createSecretGroup, removeMembers } from './secret-groups';

vi.mock('../groups/create-group', () => ({ createClosedGroup: vi.fn(async () => {}) }));
vi.mock('../groups/update-group', () => ({ initiateClosedGroupUpdate: vi.fn(async () => {}) }));

const makeIds = (count: number) =>
  Array.from({ length: count }, (_, number) => `c7${String(number).padStart(64, 'e')}`);

beforeEach(async () => {
  await openAccount(
    { id: alice, type: 'private' },
    { id: bob, type: 'private' },
    { id: group, type: 'group', name: 'Hikers', is_medium_group: true, groupAdmins: [us] },
    { id: room, type: 'group', name: 'Main' },
  );
});
afterEach(async () => {
  getToastIds().forEach(closeToast);
  await closeAccount();
});

test.each([
  ['', 0, ['invalidGroupName']],
  ['x'.repeat(65), 1, ['invalidGroupName']],
  ['Hikers', 0, ['pickSecretGroupMember']],
  ['Hikers', 100, ['secretGroupMaxSize']],
  ['Hikers', 99, []],
  [' ', 1, []],
])('a group called %j of us and %i others', async (name, count, toasts) => {
  const isMade = toasts.length === 0;
  expect(await createSecretGroup(name, makeIds(count))).toBe(isMade);
  expect(getToastIds()).toEqual(toasts);
  expect(createClosedGroup).toHaveBeenCalledTimes(isMade ? 1 : 0);
});

test('those who left by themselves take places, too', async () => {
  get(group).set({ members: [us, ...makeIds(94)], zombies: makeIds(97).slice(94) });
  const [first, second, third] = [alice, bob, `c7${'d'.repeat(64)}`];
  await inviteContacts(group, [first, second, third]);
  expect(getToastIds()).toEqual(['tooManyMembers']);
  expect(initiateClosedGroupUpdate).not.toHaveBeenCalled();
  await inviteContacts(group, [first, second]);
  const members = [us, ...makeIds(94), first, second];
  expect(initiateClosedGroupUpdate).toHaveBeenCalledExactlyOnceWith(group, 'Hikers', members);
});

test('only a change of the members is sent', async () => {
  get(group).set({ members: [us, alice], zombies: [] });
  await removeMembers(group, [bob]);
  expect(initiateClosedGroupUpdate).not.toHaveBeenCalled();
  get(group).set({ zombies: [bob] });
  await removeMembers(group, []);
  expect(initiateClosedGroupUpdate).toHaveBeenCalledExactlyOnceWith(group, 'Hikers', [us, alice]);
});

test('contacts are invited into a room whose address we know', async () => {
  await inviteContacts(room, [alice, bob]);
  expect(getToastIds()).toEqual(['invitationsFailed']);
  expect(surroundings.sendChatMessage).not.toHaveBeenCalled();

  await OpenGroupData.saveV2OpenGroupRoom({
    conversationId: room,
    serverUrl: 'http://rooms.test',
    roomId: 'main',
    serverPublicKey: 'ab'.repeat(32),
  });
  await inviteContacts(room, [alice, bob]);
  const url = `http://rooms.test/main?public_key=${'ab'.repeat(32)}`;
  await expect.poll(() => surroundings.sendChatMessage).toHaveBeenCalledTimes(2);
  for (const [message] of surroundings.sendChatMessage.mock.calls) {
    expect(message).toMatchObject({ openGroupInvitation: { url, name: 'Main' } });
  }
});
