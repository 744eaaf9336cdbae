/** Files on their way between two programs. */
import { readdir, readFile } from 'node:fs/promises';
import path from 'node:path';
import { afterEach, expect, test } from 'vitest';
import { startAliceAndBob, type User } from './support/accounts';
import type { FileKind } from './support/files';
import { eventually } from './support/inspector';
import { endPrograms } from './support/program';

afterEach(endPrograms);

const trust = ({ program, page }: User, contact: User) =>
  program.run(page, ({ files }, id) => files.trust(id), contact.id);

const send = ({ program, page }: User, contact: User, kinds: FileKind[]) =>
  program.run(page, ({ files }, id, what) => files.send(id, what), contact.id, kinds);

const readLast = ({ program, page }: User, contact: User) =>
  program.run(page, ({ files }, id) => files.readLast(id), contact.id);

test('files of all kinds arrive as they were sent', async () => {
  const { alice, bob } = await startAliceAndBob();
  await trust(bob, alice);
  await send(alice, bob, ['photo', 'gif', 'video', 'pdf', 'sound', 'archive', 'empty']);
  const sent = await readLast(alice, bob);
  expect(sent).toMatchObject([
    { width: 4000, height: 3000, hasThumbnail: true },
    { width: 1, height: 1, hasThumbnail: true },
    { width: 320, height: 240, hasThumbnail: true },
    ...Array(4).fill({ hasThumbnail: false }),
  ]);
  // A download that fails is tried again after a minute.
  await eventually(async () => expect(await readLast(bob, alice)).toEqual(sent));

  const folder = path.join(bob.program.userDataPath, 'attachments.noindex');
  const names = await readdir(folder, { recursive: true });
  const files = names.filter(name => path.basename(name).length === 64);
  expect(files).toHaveLength(11);
  for (const file of files) {
    // Only the beginning: six megabytes of noise hold any three letters.
    const start = (await readFile(path.join(folder, file), 'latin1')).slice(0, 100);
    expect(start).not.toMatch(/%PDF|JFIF|GIF8|webm|PNG|RIFF/);
  }
});
