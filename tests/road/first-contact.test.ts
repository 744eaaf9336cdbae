/** Two people who don't know each other yet. */
import type { Page } from 'puppeteer-core';
import { afterEach, expect, test } from 'vitest';
import { startAliceAndBob } from './support/accounts';
import { endPrograms } from './support/program';
import { press } from './support/sign-up';

afterEach(endPrograms);

async function write(page: Page, text: string): Promise<void> {
  await page.locator('::-p-aria(Type a message...)').click();
  await page.keyboard.type(text);
  await press(page, 'Send');
}

test('somebody found by their id gets a request, accepts it and answers', async () => {
  const { alice, bob } = await startAliceAndBob();
  await alice.page.locator('::-p-aria(New chat)').hover();
  await alice.page.locator('::-p-text(New Chat)').click();
  await alice.page.locator('textarea').fill(bob.id);
  await alice.page.locator('::-p-text(Let’s Mivra)').click();
  await alice.page.waitForFunction(
    id => globalThis.inboxStore?.getState().conversations.selectedConversation === id,
    {},
    bob.id,
  );
  await write(alice.page, 'Hi');
  await alice.page.locator('[id^="msg-"] ::-p-text(Hi)').wait();

  await bob.page.locator('::-p-text(Message Requests)').click();
  await bob.page.locator('::-p-text(Alice)').click({ button: 'right' });
  await bob.page.locator('.contexify ::-p-text(Accept)').click();
  await bob.page.locator('::-p-text(No Message Requests Yet!)').wait();
  await bob.page.locator('::-p-aria(All Chats)').click();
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
