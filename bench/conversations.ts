/** Opens a long chat beside a short one, from the click to the store of the screens. */
import { createAccount, startUser } from '../tests/road/support/accounts';
import type { BenchGroup } from './harness';
import { prepareProgram } from './program';

const LONG = `c7${'a'.repeat(64)}`;
const SHORT = `c7${'b'.repeat(64)}`;

/** What one message to the main process carries. */
const BATCH_SIZE = 5000;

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
  // Ten at a time: the way to the page costs more than one.
  const open = (conversationKey: string) => () =>
    program.run(
      page,
      async ({ openConversationWithMessages }, conversationKey) => {
        for (let time = 0; time < 10; time += 1) {
          await openConversationWithMessages({ conversationKey });
        }
      },
      conversationKey,
    );
  return {
    cases: [
      {
        work: 'open a chat of 100,000 messages 10 times, beside one of 60',
        aim: 1.2,
        ours: open(LONG),
        floor: open(SHORT),
      },
    ],
    end,
  };
}
