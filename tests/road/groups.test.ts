/** Three people in a secret group, each at a machine of their own. */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { startFriends, startUser, type User } from './support/accounts';
import {
  chooseInMenu,
  createSecretGroup,
  findRow,
  openDetails,
  renameSecretGroup,
  see,
  tabTo,
  write,
} from './support/chat-screens';
import { endPrograms } from './support/program';
import { press } from './support/sign-up';

let alice: User;
let bob: User;
let carol: User;

beforeAll(async () => {
  ({ alice, bob, carol } = await startFriends());
});
afterAll(endPrograms);

/** Gives the id of a group that is open at all three, with a first text. */
async function startGroup(name: string): Promise<string> {
  const groupId = await createSecretGroup(alice.page, name, ['Bob', 'Carol']);
  await write(alice.page, 'Who comes along?');
  for (const friend of [bob, carol]) {
    await findRow(friend.page, groupId).click();
    await see(friend.page, 'Who comes along?');
  }
  return groupId;
}

test('a group is made, written in and renamed', async () => {
  await startGroup('Hikers');
  await write(bob.page, 'Me!');
  await see(alice.page, 'Me!');

  await renameSecretGroup(alice.page, 'Climbers');
  await see(bob.page, "Group name is now 'Climbers'");
  await see(carol.page, "Group name is now 'Climbers'");
});

test('names to mention are reached by keyboard, and cover nothing while the user is elsewhere', async () => {
  const { page } = alice;
  await createSecretGroup(page, 'Swimmers', ['Bob']);
  await page.locator('::-p-aria(Type a message...)').click();
  await page.keyboard.type('@');
  await page.waitForSelector('.mention-dropdown', { visible: true });
  await page.locator('::-p-aria(Search people and groups)').click();
  await page.waitForSelector('.mention-dropdown', { hidden: true });
  await page.locator('::-p-aria(Type a message...)').click();
  await page.waitForSelector('.mention-dropdown', { visible: true });
  await page.keyboard.type('Bo');
  await page.keyboard.press('Tab');
  await page.keyboard.press('Enter');
  await page.locator('[role="textbox"]:focus .mention-node ::-p-text(@Bob)').wait();
});

test('whoever is removed reads nothing until they are let in again, even when the remover is killed', async () => {
  const groupId = await startGroup('Walkers');
  const getKeys = ({ program, page }: User) =>
    program.run(
      page,
      ({ Data }, groupId) => Data.getAllEncryptionKeyPairsForGroup(groupId),
      groupId,
    );
  const keptKeys = await getKeys(carol);
  await openDetails(alice.page);
  await press(alice.page, 'Remove Users');
  await alice.page.locator('[role="checkbox"] ::-p-text(Carol)').click();
  await press(alice.page, 'Remove');
  await alice.page.locator('[role="dialog"] ::-p-aria([name="Remove"][role="button"])').click();
  await see(alice.page, '2 members');
  await alice.program.killBrowser();
  await alice.program.ended;

  alice = await startUser(alice);
  await findRow(alice.page, groupId).click();
  await write(alice.page, 'Only the two of us');
  await see(bob.page, 'Only the two of us');
  await see(carol.page, 'You were removed from the group.');

  const read = (keys: typeof keptKeys) =>
    carol.program.run(
      carol.page,
      ({ messenger }, ...group) => messenger.readWithKeys(...group),
      groupId,
      keys,
    );
  expect(await read(await getKeys(bob))).toContain('Only the two of us');
  expect((await read(keptKeys)).filter(Boolean)).toEqual(['Who comes along?']);

  const { keyboard } = bob.page;
  await tabTo(bob.page, 'Walkers2 members');
  await keyboard.press('Enter');
  await tabTo(bob.page, 'Add +');
  await keyboard.press('Enter');
  await tabTo(bob.page, 'Carol');
  await keyboard.press('Space');
  await keyboard.press('Enter');
  await see(alice.page, 'Welcome Carol');
  await keyboard.press('Escape');
  await write(carol.page, 'Back again');
  await see(alice.page, 'Back again');
});

test('members leave, and with the one who made it the group ends', async () => {
  await startGroup('Sailors');
  await chooseInMenu(bob.page, 'Leave Group');
  await press(bob.page, 'OK');
  await see(carol.page, 'Bob has left the group');
  await chooseInMenu(alice.page, 'Leave Group');
  await press(alice.page, 'Leave');
  // Whom it names with Carol, and in which order, depends on what Alice and she have heard by then.
  await see(carol.page, 'were removed from the group.');
});
