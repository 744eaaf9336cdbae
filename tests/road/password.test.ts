/** The password that the user may set, and the window that asks for it. */
import { readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { MAX_LOGIN_TRIES } from '../../src/pages/password/PasswordPrompt';
import { createAccount } from './support/accounts';
import {
  clickCloseButton,
  clickToClose,
  eventually,
  findPage,
  inspectBrowser,
} from './support/inspector';
import { endPrograms, Program } from './support/program';

let home: string;

beforeEach(async () => {
  ({ home } = await createAccount());
});
afterEach(endPrograms);

const start = () => Program.start(home);

test('a password is set, asked for at the next start, changed and removed', async () => {
  const config = (program: Program) =>
    readFileSync(path.join(program.userDataPath, 'config.json'), 'utf8');

  const first = await start();
  const page = await first.page('main');
  expect(config(first)).toMatch(/"key": "[0-9a-f]{64}"/);
  await first.run(page, ({ windowCalls }) => windowCalls.setPassword('first secret'));
  await expect(
    first.run(page, ({ windowCalls }) => windowCalls.setPassword('other', 'wrong')),
  ).rejects.toThrow('wrong');
  await first.run(page, ({ windowCalls }) => windowCalls.setPassword('abc123', 'first secret'));
  expect(config(first)).not.toMatch(/"key"/);
  await first.quit();

  const second = await start();
  const prompt = await second.page('password');
  const typeIn = async (password: string) => {
    await prompt.locator('#password-prompt-input').fill(password);
    await prompt.keyboard.press('Enter');
  };
  await typeIn('first secret');
  await prompt.locator('::-p-text(Invalid password)').wait();
  await typeIn(' abc123 ');
  const unlocked = await second.page('main');
  await second.run(unlocked, ({ windowCalls }) => windowCalls.setPassword(null, 'abc123'));
  await second.quit();

  const third = await start();
  await third.page('main');
});

test('settings from before the password lead to it, too', async () => {
  const first = await start();
  const config = path.join(first.userDataPath, 'config.json');
  const backup = readFileSync(config);
  await first.run(await first.page('main'), ({ windowCalls }) => windowCalls.setPassword('secret'));
  await first.quit();
  writeFileSync(config, backup);

  const second = await start();
  const failure = await findPage(second.browser, 'message-box');
  // Without one of ours the title bar shows the browser's.
  await failure.waitForSelector('link[rel="icon"]');
  await failure.$eval('link[rel="icon"]', link =>
    Object.assign(new Image(), { src: (link as HTMLLinkElement).href }).decode(),
  );
  await clickToClose(failure, 'button::-p-text(Type In Your Password)');
  expect(await second.ended).toBe(0);
  // The program has started itself again.
  const browser = await inspectBrowser(second.userDataPath);
  const prompt = await findPage(browser, 'password.html');
  await prompt.locator('#password-prompt-input').fill('secret');
  await prompt.keyboard.press('Enter');
  await clickCloseButton(await findPage(browser, 'main.html'));
  // As often as it has run. The last one would else bring back the folder that the test removes.
  await eventually(async () =>
    expect(await second.findLogLines('shutdown: the windows are closed')).toHaveLength(3),
  );
  expect(readFileSync(config, 'utf8')).not.toMatch(/"key"/);
});

test('who has forgotten the password can start over with an empty account', async () => {
  const first = await start();
  const page = await first.page('main');
  await first.run(page, async ({ windowCalls }) => {
    localStorage.setItem('mark', 'old');
    await windowCalls.setPassword('forgotten');
  });
  await first.quit();

  const locked = await start();
  const prompt = await locked.page('password');
  const askForReset = async () => {
    for (let attempt = 0; attempt < MAX_LOGIN_TRIES; attempt += 1) {
      expect(await prompt.$('button.danger')).toBeNull();
      await prompt.locator('#password-prompt-input').fill('wrong');
      await prompt.keyboard.press('Enter');
      await prompt.locator('[role=alert]').wait();
    }
    await prompt.locator('::-p-text(Reset Database)').click();
  };
  await askForReset();
  // On "Cancel", which has the focus. The key comes up again in the password field.
  await prompt.keyboard.press('Enter');
  expect(await prompt.$('[data-testid=loading-spinner]')).toBeNull();
  await askForReset();
  await clickToClose(prompt, 'button.danger');
  expect(await locked.ended).toBe(0);

  // The program has started itself again.
  const browser = await inspectBrowser(locked.userDataPath);
  const fresh = await findPage(browser, 'main.html');
  expect(await fresh.evaluate(() => localStorage.getItem('mark'))).toBeNull();
  await clickCloseButton(fresh);
  await eventually(async () => expect(await locked.readLog()).toContain('the windows are closed'));
});
