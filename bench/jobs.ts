/** A database job from the main window's page to the database and back, beside a bare request to the main process. */
import { createHome, Program } from '../tests/road/support/program';
import type { BenchGroup } from './harness';
import { prepareProgram } from './program';

export async function jobs(): Promise<BenchGroup> {
  const end = await prepareProgram();
  const program = await Program.start(await createHome());
  const page = await program.page('main');
  await program.run(page, ({ Storage }) => new Promise<void>(ready => Storage.onready(ready)));
  return {
    cases: [
      {
        work: '100 database jobs, one after another',
        // The database is one thread further away.
        aim: 2,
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
    end,
  };
}
