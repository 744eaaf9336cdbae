/** A database job from the main window's page to the main process and back, beside a bare request on the same road. */
import path from 'node:path';
import { pathToFileURL } from 'node:url';
import { createHome, endPrograms, Program } from '../tests/road/support/program';
import type { BenchGroup } from './harness';

export async function jobs(): Promise<BenchGroup> {
  // These know the project's folder by their own place in it.
  const load = (file: string) => import(pathToFileURL(path.resolve(file)).href);
  const { setup: buildProgram } = await load('tests/road/support/set-up.mjs');
  const { installDisplay, startDisplay } = await load('scripts/setup.mjs');
  await buildProgram();
  installDisplay();
  const stopDisplay = await startDisplay();
  const program = await Program.start(await createHome());
  const page = await program.page('main');
  await program.run(page, ({ Storage }) => new Promise<void>(ready => Storage.onready(ready)));
  return {
    cases: [
      {
        work: '100 database jobs, one after another',
        aim: 1.5,
        ours: () =>
          program.run(page, async ({ Data }) => {
            for (let job = 0; job < 100; job += 1) {
              await Data.getItemById('theme-setting');
            }
          }),
        floor: () =>
          program.run(page, async ({ connection }) => {
            for (let call = 0; call < 100; call += 1) {
              await connection.request('getStartInTray');
            }
          }),
      },
    ],
    end: async () => {
      await endPrograms();
      stopDisplay?.();
    },
  };
}
