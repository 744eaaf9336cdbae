/** From the first start to the inbox: a new account, and what comes after it. */
import type { Page } from 'puppeteer-core';
import { afterEach, expect, test } from 'vitest';
import { createHome, endPrograms, Program, startNetwork } from './support/program';
import { findOwnId, signUp } from './support/sign-up';

afterEach(endPrograms);

const readOwnName = (page: Page, id: string) =>
  page.evaluate(
    id => globalThis.inboxStore?.getState().conversations.conversationLookup[id]?.profileName,
    id,
  );

test('a new user signs up, and finds the inbox again at the next start', async () => {
  const home = await createHome(await startNetwork());
  const program = await Program.start(home);
  const page = await program.page('main');
  const { id } = await signUp(page, 'Ana María');
  expect(await readOwnName(page, id)).toBe('AnaMara');
  await program.quit();

  const next = await Program.start(home);
  const nextPage = await next.page('main');
  expect(await findOwnId(nextPage)).toBe(id);
  expect(await readOwnName(nextPage, id)).toBe('AnaMara');
});
