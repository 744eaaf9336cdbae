/** Two people who don't know each other yet. */
import type { Page } from 'puppeteer-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { LocalNetwork } from '../../localnet';
import { startUser, type User } from './support/accounts';
import { beginNew } from './support/chat-screens';
import { eventually } from './support/inspector';
import { createHome, endPrograms, Program, startNetwork } from './support/program';
import { signUp } from './support/sign-up';

let alice: User;
let bob: User;

beforeAll(async () => {
  const network = await startNetwork();
  [alice, bob] = await Promise.all([join(network, 'Alice'), join(network, 'Bob')]);
});
afterAll(endPrograms);

async function join(network: LocalNetwork, name: string): Promise<User> {
  const home = await createHome(network);
  const program = await Program.start(home);
  const page = await program.page('main');
  const { id } = await signUp(page, name);
  return { home, id, userDataPath: program.userDataPath, program, page };
}

/** The caret is in the text, and the send button is the next stop from there. */
async function write(page: Page, text: string): Promise<void> {
  await page.locator('[role="textbox"]:focus').wait();
  await page.keyboard.type(text);
  await page.keyboard.press('Tab');
  await page.keyboard.press('Enter');
  await page.locator('[role="textbox"]:focus').wait();
}

test('two people sign up, one finds the other by the id, and they talk', async () => {
  await beginNew(alice.page, 'New Chat');
  await alice.page.locator('textarea').fill(bob.id);
  await alice.page.locator('::-p-text(Let’s Mivra)').click();
  await alice.page.waitForFunction(
    id => globalThis.inboxStore?.getState().conversations.selectedConversation === id,
    {},
    bob.id,
  );
  await write(alice.page, 'Hi');
  await alice.page.locator('[id^="msg-"] ::-p-text(Hi)').wait();

  await bob.page.locator('::-p-text(Alice)').click({ button: 'right' });
  await bob.page.locator('.contexify ::-p-text(Accept)').click();
  await bob.page.locator('::-p-text(Alice)').click();
  await write(bob.page, 'Hello Alice');

  await alice.page.locator('::-p-text(Hello Alice)').wait();
  await alice.page.waitForFunction(
    id => {
      const { conversationLookup } = globalThis.inboxStore?.getState().conversations ?? {};
      return conversationLookup?.[id]?.didApproveMe;
    },
    {},
    bob.id,
  );
  expect(await alice.page.$$('[data-conversation-id]')).toHaveLength(1);
});

test('what is written to somebody whose program was killed is there at the next start', async () => {
  await bob.program.killBrowser();
  await bob.program.ended;
  const text = 'Still there?';
  await alice.program.run(
    alice.page,
    ({ messenger }, ...message) => messenger.send(...message),
    bob.id,
    text,
  );
  const { program, page } = await startUser(bob);
  await eventually(async () => {
    const texts = await program.run(page, ({ messenger }, id) => messenger.readTexts(id), alice.id);
    expect(texts.filter(({ body }) => body === text)).toEqual([{ from: alice.id, body: text }]);
  });
});
