/** One account on two machines, the second one restored from its phrase. */
import type { Page } from 'puppeteer-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { LocalNetwork } from '../../localnet';
import { startAliceAndBob, type User } from './support/accounts';
import { createSecretGroup, findRow, renameSecretGroup, see, write } from './support/chat-screens';
import { eventually } from './support/inspector';
import { createHome, endPrograms, Program } from './support/program';
import { findOwnId, press, restore } from './support/sign-up';

const MALLORY = `c7${'d'.repeat(64)}`;

let network: LocalNetwork;
let alice: User;
let bob: User;
/** Alice's other machine. */
let laptop: Page;
let groupId: string;

beforeAll(async () => {
  ({ network, alice, bob } = await startAliceAndBob());
  const { program, page } = alice;
  await program.run(page, ({ messenger }, names) => messenger.meet(names), {
    [bob.id]: 'Bob',
    [MALLORY]: 'Mallory',
  });
  await bob.program.run(bob.page, ({ messenger }, names) => messenger.meet(names), {
    [alice.id]: 'Alice',
  });
  await findRow(page, MALLORY).click({ button: 'right' });
  await page.locator('.contexify ::-p-text(Block)').click();
  groupId = await createSecretGroup(page, 'Hikers', ['Bob']);
  await write(page, 'Who comes along?');

  const elsewhere = await Program.start(await createHome(network));
  laptop = await elsewhere.page('main');
  const phrase = await program.run(page, ({ Storage }) => Storage.get('mnemonic', ''));
  await restore(laptop, phrase, 'New');
  expect(await findOwnId(laptop)).toBe(alice.id);
  await findRow(laptop, groupId).click();
});
afterAll(endPrograms);

test('a restored account has its profile, its contacts, blocked ones too, and its groups', async () => {
  await see(laptop, 'Who comes along?');
  const readKnown = () =>
    laptop.evaluate(() =>
      Object.values(globalThis.inboxStore?.getState().conversations.conversationLookup ?? {}).map(
        ({ id, profileName, name, isBlocked }) => [id, profileName ?? name, Boolean(isBlocked)],
      ),
    );
  await eventually(async () =>
    expect(new Set(await readKnown())).toEqual(
      new Set([
        [alice.id, 'Alice', false],
        [bob.id, 'Bob', false],
        [MALLORY, 'Mallory', true],
        [groupId, 'Hikers', false],
      ]),
    ),
  );
});

test('what happens on one machine shows on the other', async () => {
  await write(laptop, 'I am on the train');
  await see(alice.page, 'I am on the train');
  await renameSecretGroup(laptop, 'Climbers');
  await see(alice.page, "Group name is now 'Climbers'");
  await findRow(bob.page, groupId).click();
  await write(bob.page, 'Wait for me');
  await see(laptop, 'Wait for me');
  await see(alice.page, 'Wait for me');
});

test('a new name and picture reach the other machine and a contact, and a picture that cannot be uploaded leaves the old one', async () => {
  const { page } = alice;
  const name = 'Alicia';
  const readProfile = (window: Page) =>
    window.evaluate(id => {
      const us = globalThis.inboxStore?.getState().conversations.conversationLookup[id];
      return [us?.profileName, us?.avatarPath] as const;
    }, alice.id);
  async function pickPicture(): Promise<void> {
    const [dialog] = await Promise.all([page.waitForFileChooser(), press(page, 'Edit')]);
    await dialog.accept(['images/icon_32.png']);
  }

  await page.locator('nav button').click();
  network.setFaults('files.test', { serverReply: { status_code: 500 } });
  await pickPicture();
  await page.locator('::-p-text(The picture could not be uploaded.)').wait();
  expect(await readProfile(page)).toEqual(['Alice', null]);
  network.setFaults('files.test');
  await pickPicture();
  await page.locator('::-p-aria([name="Delete"][role="button"])').wait();
  await press(page, 'Edit name');
  await page.locator('::-p-aria([name="Display Name"][role="textbox"])').fill(name);
  await page.keyboard.press('Enter');
  await page.locator(`[role="dialog"] ::-p-text(${name})`).wait();
  await page.keyboard.press('Escape');
  await findRow(page, bob.id).click();
  await write(page, 'How do I look?');
  for (const window of [page, laptop, bob.page]) {
    await eventually(async () =>
      expect(await readProfile(window)).toEqual([name, expect.any(String)]),
    );
  }
});
