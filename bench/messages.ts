/** Messages on their way in. */
import { createAccount, startUser } from '../tests/road/support/accounts';
import type { BenchGroup } from './harness';
import { prepareProgram } from './program';

/** What comes later than this after a click feels late. */
const NOTICEABLE_MS = 50;

export async function messages(): Promise<BenchGroup> {
  const end = await prepareProgram();
  const { program, page } = await startUser(await createAccount());
  const backlogCase = {
    runs: 3,
    beforeEach: () => program.run(page, ({ backlog }) => backlog.write()),
  };
  return {
    cases: [
      {
        ...backlogCase,
        work: '1,000 messages that came while the program was off',
        aim: 1.5,
        ours: () => program.run(page, ({ backlog }) => backlog.receive()),
        floor: () => program.run(page, ({ backlog }) => backlog.openAndSave()),
      },
      {
        ...backlogCase,
        work: 'the longest time that the window stands still meanwhile',
        aim: 1,
        ours: () => program.run(page, ({ backlog }) => backlog.measureStandstill()),
        floor: () => ({ ms: NOTICEABLE_MS }),
      },
    ],
    end,
  };
}
