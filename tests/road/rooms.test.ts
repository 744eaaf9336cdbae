/** Two people in rooms of social groups, each at a machine of their own. */
import type { Page } from 'puppeteer-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { LocalNetwork, RoomRecord } from '../../localnet';
import { startAliceAndBob, startUser, type User } from './support/accounts';
import { beginNew, findRow } from './support/chat-screens';
import { eventually } from './support/inspector';
import { endPrograms } from './support/program';
import { press } from './support/sign-up';

let network: LocalNetwork;
let alice: User;
let bob: User;

beforeAll(async () => {
  ({ network, alice, bob } = await startAliceAndBob());
});
afterAll(endPrograms);

const see = (page: Page, text: string) => page.locator(`main ::-p-text(${text})`).wait();

const findRoom = (roomId: string) => network.rooms().find(({ id }) => id === roomId) as RoomRecord;

async function write({ page }: User, text: string): Promise<void> {
  await page.locator('::-p-aria(Type a message...)').click();
  await page.keyboard.type(text);
  await press(page, 'Send');
}

const openJoinScreen = ({ page }: User) => beginNew(page, 'Social Group');

const idOf = (roomId: string) => `publicChat:${roomId}@http://rooms.test`;

/** Ends in the room. Until it opens, whoever writes does so in the chat before. */
async function joinByAddress(user: User, roomId: string): Promise<void> {
  await openJoinScreen(user);
  const { address } = findRoom(roomId);
  // The screen hears of nothing that is put there at once, as long texts would be.
  await user.page.locator('textarea').fill(address, { typingThreshold: Infinity });
  await press(user.page, 'Next');
  await waitUntilOpen(user, roomId);
}

async function waitUntilOpen({ page }: User, roomId: string): Promise<void> {
  await page.waitForFunction(
    id => globalThis.inboxStore?.getState().conversations.selectedConversation === id,
    {},
    idOf(roomId),
  );
}

/** The order of the list may change right under the mouse. */
const openFromList = ({ page }: User, roomId: string) =>
  eventually(async () => {
    await findRow(page, idOf(roomId)).click();
    const getOpen = () => globalThis.inboxStore?.getState().conversations.selectedConversation;
    expect(await page.evaluate(getOpen)).toBe(idOf(roomId));
  });

const readTexts = ({ program, page }: User, roomId: string) =>
  program.run(page, ({ messenger }, id) => messenger.readTexts(id), idOf(roomId));

/** Both are in the room then, and Alice sees what Bob wrote. */
async function meet(roomId: string, text: string): Promise<void> {
  await joinByAddress(alice, roomId);
  await joinByAddress(bob, roomId);
  await write(bob, text);
  await see(alice.page, text);
}

test('two people meet in a room, one by its tile and one by its address', async () => {
  await openJoinScreen(alice);
  await alice.page.locator('::-p-text(Garden)').click();
  await waitUntilOpen(alice, 'garden');
  await write(alice, 'Anybody?');
  await joinByAddress(bob, 'garden');
  await see(bob.page, 'Anybody?');
  await write(bob, 'Sure');
  await see(alice.page, 'Sure');
});

test('whoever was away comes back to all rooms, and misses nothing', async () => {
  await meet('main', 'Sure');
  network.changeRoom('1', 'name', 'The First');
  await joinByAddress(bob, '1');
  await write(bob, 'Silence');
  await eventually(() => expect(findRoom('1').messages).toHaveLength(1));
  await bob.program.quit();
  await write(alice, 'Gone?');

  bob = await startUser(bob);
  await openFromList(bob, 'main');
  await see(bob.page, 'Gone?');
  const texts = [
    { from: bob.id, body: 'Sure' },
    { from: alice.id, body: 'Gone?' },
  ];
  expect(await readTexts(bob, 'main')).toEqual(texts);
  expect(await readTexts(alice, 'main')).toEqual(texts);
  await openFromList(bob, '1');
  await see(bob.page, 'Silence');
});

test('a moderator bans somebody from the menu of a message', async () => {
  await meet('help', 'Sure');
  await write(alice, 'Really?');
  network.changeRoom('help', 'appointment', alice.id);
  await alice.page.locator('main ::-p-text(Sure)').click({ button: 'right' });
  // The next poll tells who moderates.
  await alice.page.locator('.contexify ::-p-text(Ban User)').click();
  await alice.page.locator('::-p-text(Ban and Delete All)').click();
  await press(alice.page, 'OK');
  await alice.page.locator('::-p-text(Banned successfully)').wait();
  expect(findRoom('help').banned).toEqual([bob.id]);
  await eventually(async () =>
    expect(await readTexts(alice, 'help')).toEqual([{ from: alice.id, body: 'Really?' }]),
  );
});
