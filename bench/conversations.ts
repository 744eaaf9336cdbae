/** Opens a long chat beside a short one, from the click to the store of the screens. */
import { createAccount, startUser } from '../tests/road/support/accounts';
import type { BenchGroup } from './harness';
import { prepareProgram } from './program';

const LONG = `c7${'a'.repeat(64)}`;
const SHORT = `c7${'b'.repeat(64)}`;

/** What one message to the main process carries. */
const BATCH_SIZE = 5000;
/** Time for the screen to draw what was opened, and to load the next page of the long chat. */
const DRAWING_MS = 1000;

export async function conversations(): Promise<BenchGroup> {
  const end = await prepareProgram();
  const { program, page } = await startUser(await createAccount());
  await program.run(page, async ({ Storage, getConversationController, screens }) => {
    await new Promise<void>(ready => Storage.onready(ready));
    if (!getConversationController().loadPromise()) {
      await getConversationController().load();
    }
    globalThis.inboxStore ??= screens.createStore(screens.createInitialState('', [], []));
  });
  const fill = (conversationId: string, from: number, count: number) =>
    program.run(
      page,
      async ({ getConversationController, saveMessages }, conversationId, from, count) => {
        await getConversationController().getOrCreateAndWait(conversationId, 'private');
        await saveMessages(
          Array.from({ length: count }, (_, index) => ({
            id: `${conversationId}-${from + index}`,
            conversationId,
            type: 'incoming',
            source: conversationId,
            sent_at: 1_700_000_000_000 + from + index,
            received_at: 1_700_000_000_000 + from + index,
            body: `message ${from + index}`,
          })),
        );
      },
      conversationId,
      from,
      count,
    );
  for (let from = 0; from < 100_000; from += BATCH_SIZE) {
    await fill(LONG, from, BATCH_SIZE);
  }
  await fill(SHORT, 0, 60);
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
        ours: open(LONG),
        floor: open(SHORT),
      },
    ],
    end,
  };
}
