/*
 * Runs both requests of the attachments channel against real files in a temporary folder and a
 * test database. One message names two of four files, the deletion of orphans must spare these,
 * and the erasing request then takes the folder with all that is left.
 */
import { existsSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterEach, expect, test } from 'vitest';
import { connectToDatabaseHere, openTestDatabase } from '../../tests/support/database';
import { createMessageRouter } from '../shell/main/messages';
import type { AppWindow } from '../shell/main/shell';
import { initAttachmentsChannel } from './attachments-channel';
import { saveMessage } from './database/messages';

const userDataPath = mkdtempSync(path.join(tmpdir(), 'mivra-attachments-'));
afterEach(() => rmSync(userDataPath, { recursive: true }));

test('deletes the files that no record names, then the whole folder', async () => {
  const router = createMessageRouter();
  // This makes the root folder, without which the mkdirSync below would fail. It works once per
  // process, so one test covers both requests.
  initAttachmentsChannel(router, { userDataPath });
  const mainWindow = { page: 'main' } as AppWindow;
  const root = path.join(userDataPath, 'attachments.noindex');
  mkdirSync(path.join(root, 'ab'));
  for (const name of ['kept', 'kept-too', 'orphan', '.hidden']) {
    writeFileSync(path.join(root, 'ab', name), '');
  }
  connectToDatabaseHere();
  const database = openTestDatabase();
  // As it is stored today, and as it may have been on Windows.
  const attachments = [{ path: 'ab/kept' }, { path: 'ab\\kept-too' }];
  saveMessage({ id: 'm1', conversationId: 'c7', attachments });
  await router.call(mainWindow, 'deleteOrphanedAttachments', []);
  database.end();
  // The hidden file survives although no record names it, since listFiles leaves out paths with a
  // part that begins with a dot.
  expect(
    ['kept', 'kept-too', 'orphan', '.hidden'].map(name => existsSync(path.join(root, 'ab', name))),
  ).toEqual([true, true, false, true]);
  router.call(mainWindow, 'eraseAttachments', []);
  expect(existsSync(root)).toBe(false);
});
