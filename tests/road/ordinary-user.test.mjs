/** An installed copy, as it looks to somebody who is no administrator. */
import { mkdtempSync, renameSync, rmSync } from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { version } from '../../package.json';
import { NATIVE_PACKAGE } from '../../scripts/build.mjs';
import { layOut } from '../../scripts/package.mjs';
import { createAccount } from './support/accounts';
import { giveToOrdinaryUser } from './support/ordinary-user';
import { endPrograms, findUserDataPath, Program } from './support/program';
import { countForeignPixels } from './support/screen';
import { findOwnId, press } from './support/sign-up';

const PASSWORD = 'lamp oil 7';

test.runIf(process.env.MIVRA_VIRTUAL_DISPLAY)(
  'nothing of the browser stands in or above the windows, also after a password was typed',
  async () => {
    const folder = mkdtempSync(path.join(os.tmpdir(), 'mivra-installed-'));
    onTestFinished(async () => {
      await endPrograms();
      rmSync(folder, { recursive: true });
    });
    const { home, userDataPath } = await createAccount();
    // Where installed copies keep it.
    renameSync(userDataPath, path.join(home, 'Mivra'));
    layOut(folder, {
      version,
      build: 'build-road',
      nativePackage: path.resolve('node_modules', NATIVE_PACKAGE),
      networkFile: path.join(home, 'network.json'),
    });
    const env = giveToOrdinaryUser(home, folder);
    const command = [path.join(folder, 'mivra/mivra')];
    const start = () => Program.start(home, env, findUserDataPath, command);
    const seeNothingElse = page => expect.poll(() => countForeignPixels(page)).toBeLessThan(1000);

    const first = await start();
    const page = await first.page('main');
    await findOwnId(page);
    await seeNothingElse(page);
    await press(page, 'Settings');
    await press(page, 'Recovery Phrase');
    await press(page, 'OK');
    await page.locator('::-p-aria([name="Enter your password"][role="textbox"])').click();
    await page.keyboard.type(PASSWORD);
    await page.locator('::-p-aria([name="Confirm the password"][role="textbox"])').click();
    await page.keyboard.type(PASSWORD);
    await press(page, 'Save');
    await page.locator('::-p-text(Password set successfully.)').wait();
    await seeNothingElse(page);
    await first.quit();

    const second = await start();
    const prompt = await second.page('password');
    await prompt.locator('#password-prompt-input').wait();
    await seeNothingElse(prompt);
    await prompt.keyboard.type(PASSWORD);
    await prompt.keyboard.press('Enter');
    const unlocked = await second.page('main');
    await findOwnId(unlocked);
    await seeNothingElse(unlocked);
  },
);
