/** What a message can carry besides its words. */
import type { Page } from 'puppeteer-core';
import { afterEach, expect, test } from 'vitest';
import { createAccount, startUser } from './support/accounts';
import { endPrograms } from './support/program';

afterEach(endPrograms);

const CONTACT = `c7${'a'.repeat(64)}`;

test('the emoji panel is there at once, and takes the keyboard alone', async () => {
  const { program, page } = await startUser(await createAccount());
  await program.run(
    page,
    async ({ chats, openConversationWithMessages }, conversationKey) => {
      await chats.fill(conversationKey, 1);
      await openConversationWithMessages({ conversationKey });
    },
    CONTACT,
  );
  await page.locator('[role="textbox"]:focus').wait();
  await page.keyboard.type('A whale');
  await program.run(page, ({ loadEmojiPicker }) => loadEmojiPicker().then(() => {}));
  const workMs = await measureWork(page, () =>
    page.evaluate(async () => {
      document.querySelector<HTMLElement>('[aria-label="Emoji"]')?.click();
      while (!document.querySelector('em-emoji-picker')?.shadowRoot?.querySelector('.row button')) {
        await new Promise(requestAnimationFrame);
      }
    }),
  );
  expect(workMs).toBeLessThan(100);

  await page.keyboard.type('whale');
  await page.waitForFunction(() =>
    document
      .querySelector('em-emoji-picker')
      ?.shadowRoot?.querySelector('[aria-selected] [data-emoji-set]'),
  );
  await page.keyboard.press('Enter');
  await page.keyboard.press('ArrowRight');
  await page.keyboard.press('Enter');
  await page.keyboard.press('Escape');
  await page.locator('[role="textbox"]:focus').wait();
  expect(await page.$('em-emoji-picker')).toBeNull();
  await page.keyboard.type('!');
  expect(await page.$eval('[role="textbox"]', text => text.textContent)).toBe('A whale🐳🐋!');
});

/** The time that the page itself works, however busy the machine is. */
async function measureWork(page: Page, act: () => Promise<unknown>): Promise<number> {
  const session = await page.createCDPSession();
  await session.send('Performance.enable', { timeDomain: 'threadTicks' });
  const read = async () => {
    const { metrics } = await session.send('Performance.getMetrics');
    return (metrics.find(({ name }) => name === 'TaskDuration')?.value ?? Number.NaN) * 1000;
  };
  const start = await read();
  await act();
  return (await read()) - start;
}
