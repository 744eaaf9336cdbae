/**
 * A page's connection as all unit tests have it: the main process's database is behind it, and nothing but the desktop is
 * left out between them.
 */
import { initializeSqlChannel } from '../../src/main/database/channel';
import type { Pushes } from '../../src/shell/catalogue';
import { type PageFrame, packFrame, unpackFrame } from '../../src/shell/frames';
import { createMessageRouter } from '../../src/shell/main/messages';
import type { AppWindow } from '../../src/shell/main/shell';
import { connectToDatabaseHere } from './database';

/** The names of the operations that the page asked for. */
export const jobs: string[] = [];

connectToDatabaseHere();
const router = createMessageRouter();
initializeSqlChannel(router, { userDataPath: '/data', eraseConfiguration: () => {} });

type Listener = (...args: never[]) => void;

const listeners = new Map<string, Listener>();

const mainWindow = {
  page: 'main',
  pushFrame: (frame: Uint8Array) => {
    const [, name, args] = unpackFrame<PageFrame>(frame);
    listeners.get(name)?.(...(args as never[]));
  },
} as unknown as AppWindow;

export function onPush<Name extends keyof Pushes>(
  name: Name,
  listener: (...args: Parameters<Pushes[Name]>) => void,
): void {
  listeners.set(name, listener as Listener);
}

export function send(name: string, ...args: unknown[]): void {
  jobs.push(String(args[1]));
  const [, , received] = unpackFrame<PageFrame>(packFrame([0, name, args]));
  router.call(mainWindow, name, received);
}

/** The user-data folder: what lies in it, by path. */
export const userFiles = new Map<string, Uint8Array>();

const requests: Record<string, (...args: never[]) => unknown> = {
  getUserDataPath: () => '/home/user/mivra',
  readUserFile(file: string) {
    const content = userFiles.get(file);
    if (!content) {
      throw new Error(`ENOENT: ${file}`);
    }
    return Uint8Array.from(content);
  },
  writeUserFile: (file: string, content: Uint8Array) => userFiles.set(file, content),
  deleteUserFile: (file: string) => userFiles.delete(file),
};

export async function request(name: string, ...args: unknown[]): Promise<unknown> {
  return requests[name]?.(...(args as never[]));
}
