/** What a long history costs: the start of its database, and the windows while its password changes. */
import { cpSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { pathToFileURL } from 'node:url';
import { Worker } from 'node:worker_threads';
import { sleepFor } from '../src/core/promises';
import { callDatabase, connectToDatabase, doPageJob } from '../src/main/database/client';
import { saveMessages } from '../src/main/database/messages';
import { close, initializeSql } from '../src/main/database/start';
import { createHome, Program } from '../tests/road/support/program';
import type { BenchGroup } from './harness';
import { prepareProgram } from './program';
import { makeMessages } from './store';

const KEY = 'ab'.repeat(32);

export async function start(): Promise<BenchGroup> {
  // One database after the other: `initializeSql` and `close` name no connection, so each must be
  // filled and closed before the next one opens. The smallest and the largest are for the first
  // case, the middle one is for the running program.
  const [few, some, many] = [2000, 20_000, 200_000].map(makeDatabase) as [string, string, string];
  const endProgram = await prepareProgram();
  const home = await createHome();
  const userDataPath = path.join(home, 'mivra-development');
  cpSync(some, userDataPath, { recursive: true });
  // This has to be in place before the program starts, and the key has to be the one that
  // `makeDatabase` gave to the copied files.
  writeFileSync(path.join(userDataPath, 'config.json'), JSON.stringify({ key: KEY }));
  const program = await Program.start(home);
  const page = await program.page('main');
  return {
    cases: [
      {
        work: 'start to the first answer with 200,000 messages, beside 2,000',
        aim: 1.3,
        ours: () => startAndAsk(many),
        floor: () => startAndAsk(few),
      },
      {
        work: 'a request of a page while a password is set, beside 20 ms',
        aim: 1,
        // Nothing here waits for the chain of changes, so `prepare` returns while the first is
        // under way and the requests of `ours` fall among them. Each change starts the next with
        // the password just set: secret, secret1, secret11. The cut keeps the last 20 characters,
        // so the password stops growing.
        prepare: () =>
          program.run(page, ({ windowCalls }) => {
            const change = async (from: string | null, to: string): Promise<void> => {
              await windowCalls.setPassword(to, from);
              change(to, `${to}1`.slice(-20));
            };
            change(null, 'secret');
          }),
        ours: () =>
          program.run(page, async ({ connection }) => connection.request('getStartInTray')),
        floor: () => sleepFor(20),
      },
    ],
    end: async () => {
      await endProgram();
      for (const folder of [few, some, many]) {
        rmSync(folder, { recursive: true });
      }
    },
  };
}

/** Answers the folder that holds it. */
function makeDatabase(messageCount: number): string {
  const folder = mkdtempSync(path.join(tmpdir(), 'mivra-bench-'));
  initializeSql({ configDir: folder, key: KEY });
  // Goes in whole batches, so a count that is no multiple of 1,000 is rounded up: 2,500 would give
  // 3,000 messages. The numbers run on from batch to batch, and so do the times.
  for (let number = 0; number < messageCount; number += 1000) {
    saveMessages(makeMessages(number, 1000));
  }
  close();
  return folder;
}

/** As the program starts it, down to the settings that its window asks for first. */
async function startAndAsk(configDir: string): Promise<void> {
  // The path counts from the working directory, and the file must have been built by then.
  const thread = new Worker(pathToFileURL(path.resolve('build-road/main/database.mjs')));
  // The calls below name no thread. They go to the one connected here, so two runs must not
  // overlap.
  connectToDatabase(thread);
  await callDatabase('initializeSql', { configDir, key: KEY });
  await doPageJob(1, 'getAllItems', []);
  // Terminating stops a thread wherever it is, so the database is closed first. Both steps count
  // in the time of either side.
  await callDatabase('close');
  await thread.terminate();
}
