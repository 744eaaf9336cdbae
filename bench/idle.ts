/** What the program takes while nobody uses it, and what it holds on to. */
import { sleepFor } from '../src/core/promises';
import { createAccount, startUser } from '../tests/road/support/accounts';
import { startNetwork } from '../tests/road/support/program';
import { createBareWindows } from './bare-window';
import { fill } from './full-account';
import type { BenchCase, BenchGroup } from './harness';
import { readCpuMs, readPageMegabytes } from './processes';
import { prepareProgram } from './program';

/** By then the caret rests, and what a start leaves behind is done. */
const SETTLING_MS = 30_000;
const SPAN_MS = 20_000;
const MOST_MEGABYTES = 150;

export async function idle(): Promise<BenchGroup> {
  const endPrograms = await prepareProgram();
  const processId = await startFull();
  const bareWindow = await createBareWindows()();
  return {
    cases: [rest(processId, bareWindow.processId), read()],
    end: async () => {
      await bareWindow.end();
      await endPrograms();
    },
  };
}

/** With 200 chats, 20 rooms and 3 groups. */
async function startFull(): Promise<number> {
  const network = await startNetwork();
  const account = await createAccount('Alice', network);
  const [contact = ''] = fill(account.home, Array(200).fill(100));
  const { program, page } = await startUser(account);
  for (let room = 1; room <= 20; room += 1) {
    network.changeRoom(`room${room}`, 'name', `Room ${room}`);
    const address = network.rooms().find(({ id }) => id === `room${room}`)?.address ?? '';
    await program.run(page, ({ messenger }, address) => messenger.joinRoom(address), address);
  }
  for (const name of ['One', 'Two', 'Three']) {
    await program.run(
      page,
      ({ createClosedGroup }, name, member) => createClosedGroup(name, [member]),
      name,
      contact,
    );
  }
  // Whoever looks into a window keeps it busy.
  await program.browser.disconnect();
  return program.processId;
}

/** Both at once: on a busy machine the same work takes several times as long. */
function rest(ourId: number, bareId: number): BenchCase {
  let bareMs = 0;
  return {
    work: '20 seconds of rest with 200 chats, 20 rooms and 3 groups, beside a bare window',
    aim: 4,
    runs: 1,
    warmUpRuns: 0,
    prepare: () => sleepFor(SETTLING_MS),
    ours: async () => {
      const [oursBefore, bareBefore] = [readCpuMs(ourId), readCpuMs(bareId)];
      await sleepFor(SPAN_MS);
      bareMs = readCpuMs(bareId) - bareBefore;
      return { ms: readCpuMs(ourId) - oursBefore };
    },
    floor: () => ({ ms: bareMs }),
  };
}

function read(): BenchCase {
  return {
    work: 'the page after ten chats and 1,000 messages that were scrolled past',
    unit: 'MB',
    aim: 1,
    runs: 1,
    warmUpRuns: 0,
    ours: async () => {
      const account = await createAccount();
      const ids = fill(account.home, Array(10).fill(1100));
      const { program, page } = await startUser(account);
      await page.waitForSelector('nav');
      for (const id of ids) {
        await program.run(page, ({ chats }, id) => chats.open(id), id);
      }
      await program.run(page, ({ chats }) => chats.scrollUp(1000));
      const megabytes = readPageMegabytes(program.processId);
      await program.quit();
      return { megabytes };
    },
    floor: () => ({ megabytes: MOST_MEGABYTES }),
  };
}
