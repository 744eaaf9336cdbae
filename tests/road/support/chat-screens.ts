/** What people do in the main window, as they do it. */
import type { Page } from 'puppeteer-core';
import { eventually } from './inspector';
import { press } from './sign-up';

export const findRow = (page: Page, conversationId: string) =>
  page.locator(`[data-conversation-id="${conversationId}"]`);

/** Waits until the open conversation shows the text. */
export async function see(page: Page, text: string): Promise<void> {
  await page.waitForFunction(
    // Some blanks keep a last word from standing alone.
    text => document.querySelector('main')?.textContent.replaceAll('\u00a0', ' ').includes(text),
    {},
    text,
  );
}

export async function write(page: Page, text: string): Promise<void> {
  await page.locator('::-p-aria(Type a message...)').click();
  await page.keyboard.type(text);
  // To the send button, which a toast may cover.
  await page.keyboard.press('Tab');
  await page.keyboard.press('Enter');
}

/** From the menu of the open conversation. */
export async function chooseInMenu(page: Page, entry: string): Promise<void> {
  await press(page, 'Options');
  await page.locator(`.contexify ::-p-text(${entry})`).click();
}

/** In the panel beside the open conversation. */
export const openDetails = (page: Page) => page.locator('main header b').click();

/** Moves the focus, as one who has no mouse does. */
export async function tabTo(page: Page, name: string): Promise<void> {
  for (let step = 0; step < 60; step++) {
    await page.keyboard.press('Tab');
    const reached = await page.evaluate(
      () => document.activeElement?.ariaLabel ?? document.activeElement?.textContent,
    );
    if (reached === name) {
      return;
    }
  }
  throw new Error(`No way leads to "${name}"`);
}

/** The menu closes as the pointer leaves it, which that of the machine does when windows open on its screen. */
export async function beginNew(
  page: Page,
  entry: 'New Chat' | 'Secret Group' | 'Social Group',
): Promise<void> {
  await eventually(async () => {
    // A pointer that is there already would open nothing.
    await page.locator('::-p-aria(New Chat)').click();
    await page.$eval(`nav ::-p-text(${entry})`, button => {
      if (!button.isConnected) {
        throw new Error('The menu has just closed');
      }
      (button as HTMLElement).click();
    });
  });
}

/** Gives its id. It is open then. */
export async function createSecretGroup(
  page: Page,
  name: string,
  members: readonly string[],
): Promise<string> {
  await beginNew(page, 'Secret Group');
  await page.locator('::-p-aria(Secret Group Name)').fill(name);
  for (const member of members) {
    await page.locator(`[role="checkbox"] ::-p-text(${member})`).click();
  }
  await press(page, 'Create');
  await see(page, `${members.length + 1} members`);
  return (await page.evaluate(
    () => globalThis.inboxStore?.getState().conversations.selectedConversation,
  )) as string;
}

/** Types everything into the dialog that is open. */
export async function renameSecretGroup(page: Page, name: string): Promise<void> {
  await chooseInMenu(page, 'Edit Group');
  // To empty a field by script does not last when the dialog is drawn anew meanwhile.
  await page.locator('[role="dialog"] input').click({ count: 3 });
  await page.keyboard.type(name);
  await press(page, 'OK');
}
