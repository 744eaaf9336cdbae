/** Files on their way to the server and back, and photos on their way into the composer, in the whole program. */
import { createAccount, startUser } from '../tests/road/support/accounts';
import type { BenchGroup } from './harness';
import { startNodes } from './nodes';
import { prepareProgram } from './program';

/** No frame may take longer, or the user sees the window halt. */
const LONGEST_FRAME_MS = 50;

export async function files(): Promise<BenchGroup> {
  const nodes = await startNodes();
  const end = await prepareProgram();
  const { program, page, id } = await startUser(await createAccount('Alice', nodes));
  return {
    cases: [
      {
        work: '6 MB encrypted, sent, fetched and decrypted',
        aim: 1.3,
        runs: 10,
        ours: () => program.run(page, ({ fileMeasures }) => fileMeasures.sendAndFetch()),
        floor: () => program.run(page, ({ fileMeasures }) => fileMeasures.encryptAndTransfer()),
      },
      {
        work: 'ten photos of a chat that arrive, up to their small pictures',
        aim: 2,
        runs: 5,
        ours: () => program.run(page, ({ fileMeasures }) => fileMeasures.receivePhotos()),
        floor: () => program.run(page, ({ fileMeasures }) => fileMeasures.receiveHarmlessPhotos()),
      },
      {
        work: 'the longest frame while ten photos are staged',
        aim: 1,
        runs: 5,
        ours: async () => ({
          ms: await program.run(page, ({ fileMeasures }, it) => fileMeasures.stagePhotos(it), id),
        }),
        floor: () => ({ ms: LONGEST_FRAME_MS }),
      },
    ],
    end: async () => {
      await end();
      await nodes.end();
    },
  };
}
