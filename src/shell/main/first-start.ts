/**
 * Only one program runs on a user-data folder. A later start finds it by a file that tells where it listens, and asks it
 * to come to the front. Of a program that was killed only the file is left, and for a moment its browser.
 */
import { readFile, readlink, rm, writeFile } from 'node:fs/promises';
import http from 'node:http';
import os from 'node:os';
import path from 'node:path';
import { sleepFor } from '../../core/promises';
import { ORIGIN } from '../frames';
import { PROFILE_IN_USE } from './browser-process';
import { COOKIE_NAME, SECOND_START_PATH } from './page-server';
import { ALREADY_RUNNING } from './shell';

/** What a later start needs to be heard. */
interface Listener {
  readonly port: number;
  readonly cookie: string;
}

const ANSWER_TIMEOUT_MS = 2000;

/** A program that ends may have much to finish, and its browser ends last. */
const WAIT_MS = 30_000;
const PAUSE_MS = 100;

/** Fails with `ALREADY_RUNNING` when another program runs there. One that is about to end is waited for. */
export async function becomeOnlyProgram<Browser>(
  profilePath: string,
  startBrowser: () => Promise<Browser>,
): Promise<Browser> {
  const deadline = Date.now() + WAIT_MS;
  for (;;) {
    if (await callProgram(profilePath)) {
      throw Object.assign(new Error('The program already runs'), { code: ALREADY_RUNNING });
    }
    await removeForeignLock(profilePath);
    try {
      return await startBrowser();
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== PROFILE_IN_USE || Date.now() > deadline) {
        throw error;
      }
    }
    await sleepFor(PAUSE_MS);
  }
}

export async function announceProgram(profilePath: string, listener: Listener): Promise<void> {
  await writeFile(fileIn(profilePath), JSON.stringify(listener), { mode: 0o600 });
}

const fileIn = (profilePath: string) => path.join(profilePath, 'program.json');

async function callProgram(profilePath: string): Promise<boolean> {
  try {
    const listener: Listener = JSON.parse(await readFile(fileIn(profilePath), 'utf8'));
    return (await ask(listener)) === 204;
  } catch {
    return false;
  }
}

function ask({ port, cookie }: Listener): Promise<number | undefined> {
  const headers = { host: new URL(ORIGIN).host, cookie: `${COOKIE_NAME}=${cookie}` };
  const signal = AbortSignal.timeout(ANSWER_TIMEOUT_MS);
  return new Promise((resolve, reject) => {
    http
      .get({ host: '127.0.0.1', port, path: SECOND_START_PATH, headers, signal }, response => {
        response.resume();
        resolve(response.statusCode);
      })
      .on('error', reject);
  });
}

/**
 * A browser names its machine in its lock, and keeps out of a profile that another machine has locked. Here that lock is
 * left from a crash, before which this machine had another name: no program answers.
 */
async function removeForeignLock(profilePath: string): Promise<void> {
  const holder = await readlink(path.join(profilePath, 'SingletonLock')).catch(() => undefined);
  if (holder !== undefined && holder.slice(0, holder.lastIndexOf('-')) !== os.hostname()) {
    for (const name of ['SingletonLock', 'SingletonSocket', 'SingletonCookie']) {
      await rm(path.join(profilePath, name), { force: true });
    }
  }
}
