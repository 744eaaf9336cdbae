/**
 * A page's connection with the main process's database behind it, and nothing but the desktop left out between them:
 *
 *     vi.mock('../shell/page/connection', () => import('../../tests/support/page-connection'));
 */
import { initializeSqlChannel } from '../../src/main/database/channel';
import { type PageFrame, packFrame, unpackFrame } from '../../src/shell/frames';
import { createMessageRouter } from '../../src/shell/main/messages';
import type { AppWindow } from '../../src/shell/main/shell';
import { connectToDatabaseHere } from './database';

/** The names of the operations that the page asked for. */
export const jobs: string[] = [];

connectToDatabaseHere();
const router = createMessageRouter();
initializeSqlChannel(router, { userDataPath: '/data', eraseConfiguration: () => {} });

const listeners = new Map<string, (...args: unknown[]) => void>();

const mainWindow = {
  page: 'main',
  pushFrame: (frame: Uint8Array) => {
    const [, name, args] = unpackFrame<PageFrame>(frame);
    listeners.get(name)?.(...args);
  },
} as unknown as AppWindow;

export function onPush(name: string, listener: (...args: unknown[]) => void): void {
  listeners.set(name, listener);
}

export function send(name: string, ...args: unknown[]): void {
  jobs.push(String(args[1]));
  const [, , received] = unpackFrame<PageFrame>(packFrame([0, name, args]));
  router.call(mainWindow, name, received);
}
