/** Rooms of social groups. */
import { createAccount, startUser } from '../tests/road/support/accounts';
import { startNetwork } from '../tests/road/support/program';
import type { BenchGroup } from './harness';
import { NOTICEABLE_MS } from './messages';
import { prepareProgram } from './program';

export async function rooms(): Promise<BenchGroup> {
  const end = await prepareProgram();
  const network = await startNetwork();
  const { program, page } = await startUser(await createAccount('Alice', network));
  // Shared by both cases, so each call of `beforeEach` opens a room under a name not used before:
  // room1, room2, room3. A poll then finds no messages that an earlier run has already fetched.
  let roomCount = 0;
  const backlogCase = {
    runs: 3,
    beforeEach: async () => {
      roomCount += 1;
      const id = `room${roomCount}`;
      network.changeRoom(id, 'name', id);
      const address = network.rooms().find(room => room.id === id)?.address ?? '';
      await program.run(page, ({ roomBacklog }, room) => roomBacklog.join(room), address);
      // The page writes the entries, and they reach the network only after the join, one change
      // for each entry. Done the other way round, there would be no joined room for them yet.
      for (const entry of await program.run(page, ({ roomBacklog }) => roomBacklog.write())) {
        network.changeRoom(id, 'message', entry);
      }
    },
  };
  return {
    cases: [
      {
        ...backlogCase,
        work: 'the first poll of a room with 1,000 messages',
        aim: 1.5,
        ours: () => program.run(page, ({ roomBacklog }) => roomBacklog.poll()),
        floor: () => program.run(page, ({ roomBacklog }) => roomBacklog.verifyAndSave()),
      },
      {
        ...backlogCase,
        work: 'the longest time that the window stands still meanwhile',
        aim: 1,
        ours: () =>
          program.run(page, ({ roomBacklog, standstill }) => standstill.measure(roomBacklog.poll)),
        // A fixed limit, not a second piece of work: the standstill is held against this time
        // itself.
        floor: () => ({ ms: NOTICEABLE_MS }),
      },
    ],
    end,
  };
}
