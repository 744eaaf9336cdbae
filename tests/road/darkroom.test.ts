/** Somebody posts files in a room that are made to do harm, among honest ones. */
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import os from 'node:os';
import path from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { readMegabytes } from '../../bench/processes';
import { makeHonestFiles, makeHostileFiles } from '../support/hostile-files';
import { createPeer, writeRoomMessage } from '../support/peer';
import { createAccount, startUser } from './support/accounts';
import { endPrograms, startNetwork } from './support/program';

const ROOM = 'publicChat:garden@http://rooms.test';
/** Of a small machine. */
const MOST_MEGABYTES = 2500;

/** Where the network keeps its files. */
let state: string;

beforeEach(async () => {
  state = await mkdtemp(path.join(os.tmpdir(), 'mivra-darkroom-'));
  await mkdir(path.join(state, 'rooms.test'));
});
afterEach(async () => {
  await endPrograms();
  await rm(state, { recursive: true });
});

test('files that would end the program cost nobody else a picture', async () => {
  const network = await startNetwork({ state });
  const honest = Object.entries(makeHonestFiles());
  // Honest ones before and behind them, whichever are fetched first.
  const files = [...honest, ...Object.entries(makeHostileFiles()), ...honest];
  const attachments = await Promise.all(
    files.map(async ([fileName, { contentType, data }], index) => {
      const id = `${index + 1}`;
      await writeFile(path.join(state, 'rooms.test', id), Buffer.from(data).toString('base64'));
      return { id, fileName, contentType, size: data.length };
    }),
  );
  const post = await writeRoomMessage(await createPeer(), 'Look!', Date.now(), { attachments });
  network.changeRoom('garden', 'message', post);

  const { program, page } = await startUser(await createAccount('Bob', network));
  const { address = '' } = network.rooms().find(({ id }) => id === 'garden') ?? {};
  await program.run(page, ({ messenger }, address) => messenger.joinRoom(address), address);
  await page.locator(`[data-conversation-id="${ROOM}"]`).click();

  let megabytes = 0;
  const readFiles = async () => {
    megabytes = Math.max(megabytes, readMegabytes(program.processId));
    return program.run(page, ({ files }, room) => files.readLast(room), ROOM);
  };
  const isHere = expect.objectContaining({ digest: expect.any(String), pending: false });
  await expect
    .poll(readFiles, { interval: 1000, timeout: 500_000 })
    .toEqual(files.map(() => isHere));
  const received = await readFiles();
  const hasPicture = (wanted: string) =>
    received.filter(({ name }) => name === wanted).map(({ hasThumbnail }) => hasThumbnail);
  expect(honest.map(([name]) => hasPicture(name))).toEqual(honest.map(() => [true, true]));
  // A click on its picture would play it in the window.
  expect(hasPicture('half-keyframes.mp4')).toEqual([false]);
  expect(megabytes).toBeLessThan(MOST_MEGABYTES);
});
