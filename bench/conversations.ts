/** Opens a long chat beside a short one, from the click to the store of the screens. */
import { createAccount, startUser } from '../tests/road/support/accounts';
import { fill } from './full-account';
import type { BenchGroup } from './harness';
import { prepareProgram } from './program';

/** Time for the screen to draw what was opened, and to load the next page of the long chat. */
const DRAWING_MS = 1000;

export async function conversations(): Promise<BenchGroup> {
  const end = await prepareProgram();
  const account = await createAccount();
  const [long = '', short = ''] = fill(account.home, [100_000, 60]);
  const { program, page } = await startUser(account);
  const open = (conversationKey: string) => () =>
    program.run(
      page,
      async ({ openConversationWithMessages }, conversationKey, pauseMs) => {
        const start = performance.now();
        await openConversationWithMessages({ conversationKey });
        const ms = performance.now() - start;
        await new Promise(resolve => setTimeout(resolve, pauseMs));
        return { ms };
      },
      conversationKey,
      DRAWING_MS,
    );
  return {
    cases: [
      {
        work: 'open a chat of 100,000 messages, beside one of 60',
        aim: 1.2,
        runs: 15,
        ours: open(long),
        floor: open(short),
      },
    ],
    end,
  };
}
