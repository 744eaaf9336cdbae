/** An installed copy, as its user starts and updates it. */
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { version } from '../../package.json';
import { NATIVE_PACKAGE } from '../../scripts/build.mjs';
import { compress, layOut } from '../../scripts/package.mjs';
import { createKey, writeFeed } from '../../scripts/release-feed.mjs';
import {
  clickCloseButton,
  clickToClose,
  eventually,
  findPage,
  inspectBrowser,
} from './support/inspector';
import { giveToOrdinaryUser } from './support/ordinary-user';
import {
  createHome,
  endPrograms,
  findUserDataPath,
  Program,
  startNetwork,
} from './support/program';

const OLD_VERSION = '0.0.1';

const answer = (browser, message, button) =>
  eventually(async () => {
    const box = await findPage(browser, 'message-box');
    await box.locator(`::-p-text(${message})`).setTimeout(1000).wait();
    await clickToClose(box, `button::-p-text(${button})`);
  });

test.runIf(process.platform === 'linux')(
  'an installed copy starts, finds a newer version, and becomes it',
  async () => {
    const folder = mkdtempSync(path.join(os.tmpdir(), `mivra it's "50%" #1 `));
    onTestFinished(async () => {
      await endPrograms();
      rmSync(folder, { recursive: true });
    });
    const releases = path.join(folder, 'releases');
    mkdirSync(releases);
    const keyFile = path.join(folder, 'key.pem');
    const publicKey = createKey(keyFile);
    const network = await startNetwork({ nodes: 1, releases: { folder: releases, publicKey } });
    const home = await createHome(network);

    const parts = {
      build: 'build-road',
      nativePackage: path.resolve('node_modules', NATIVE_PACKAGE),
      networkFile: path.join(home, 'network.json'),
    };
    layOut(path.join(folder, 'new'), { ...parts, version });
    const archive = path.join(releases, 'mivra.tar.gz');
    compress(path.join(folder, 'new'), archive, 1);
    writeFeed(archive, version, keyFile);

    layOut(folder, { ...parts, version: OLD_VERSION });
    const versions = path.join(folder, 'mivra/versions');
    const scripts = path.join(versions, OLD_VERSION, 'build/main');
    for (const name of readdirSync(scripts)) {
      const text = readFileSync(path.join(scripts, name), 'utf8');
      const older = text.replace(`version = "${version}"`, `version = "${OLD_VERSION}"`);
      writeFileSync(path.join(scripts, name), older);
    }

    const command = [path.join(folder, 'mivra/mivra')];
    const env = { ...giveToOrdinaryUser(home, folder), MIVRA_NETWORK: '' };
    const program = await Program.start(home, env, findUserDataPath, command);
    // As the page does it once there is an account.
    const started = await program.page('main');
    await program.run(
      started,
      ({ connection }, latest) => {
        connection.send('latestRelease', latest);
        connection.send('readyForUpdates');
      },
      `v${version}`,
    );
    await answer(program.browser, 'There is a new version', 'Download');
    await answer(program.browser, 'Update has been downloaded', 'Restart Mivra');
    expect(await program.ended).toBe(0);

    const browser = await inspectBrowser(program.userDataPath);
    const page = await findPage(browser, 'main.html');
    expect(new URL(page.url()).searchParams.get('version')).toBe(version);
    // As soon as the new one shows its first screen.
    await eventually(() => expect(readdirSync(versions)).toEqual([version]));
    const countEnds = async () => (await program.findLogLines('shutdown: the windows')).length;
    const ends = await countEnds();
    await clickCloseButton(page);
    await eventually(async () => expect(await countEnds()).toBe(ends + 1));
  },
);
