/** The registration screens, as a new user goes through them. */
import type { Page } from 'puppeteer-core';

export const press = (page: Page, name: string) =>
  page.locator(`::-p-aria([name="${name}"][role="button"])`).click();

/** Ends in the inbox. */
export async function signUp(
  page: Page,
  displayName: string,
): Promise<{ readonly id: string; readonly recoveryPhrase: string }> {
  // Several may sign up at a time, but only one window has the focus, which the clipboard asks for.
  const session = await page.createCDPSession();
  await session.send('Emulation.setFocusEmulationEnabled', { enabled: true });
  await press(page, 'Create Account');
  await page.locator('input').fill(displayName);
  await press(page, 'Continue');
  await press(page, 'Next');
  await press(page, 'Copy');
  // It is enabled once the clipboard has the phrase.
  await page.locator('button:not([aria-disabled])::-p-text(Continue)').wait();
  const recoveryPhrase = await page.evaluate(() => navigator.clipboard.readText());
  await press(page, 'Continue');
  await session.detach();
  return { id: await findOwnId(page), recoveryPhrase };
}

/** Begins at the first screen, too. */
export async function restore(
  page: Page,
  recoveryPhrase: string,
  displayName: string,
): Promise<void> {
  await press(page, 'Restore Account');
  await page.locator('textarea').click();
  await page.keyboard.type(recoveryPhrase);
  await press(page, 'Next');
  await page.locator('input').fill(displayName);
  await page.keyboard.press('Enter');
}

/** As soon as the inbox shows. */
export async function findOwnId(page: Page): Promise<string> {
  const id = await page.waitForFunction(() => globalThis.inboxStore?.getState().user.ourNumber);
  return (await id.jsonValue()) as string;
}
