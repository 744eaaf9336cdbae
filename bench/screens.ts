/** What the user waits for in the window. */
import type { Page } from 'puppeteer-core';
import { createAccount, startUser, type User } from '../tests/road/support/accounts';
import { eventually } from '../tests/road/support/inspector';
import { Program } from '../tests/road/support/program';
import { prepareBareWindow } from './bare-window';
import { fill } from './full-account';
import type { BenchCase, BenchGroup, Measured } from './harness';
import { prepareProgram } from './program';

/** No frame may take longer, or the user sees the window halt. */
const LONGEST_FRAME_MS = 50;

export async function screens(): Promise<BenchGroup> {
  const end = await prepareProgram();
  const [full, empty, talker] = [
    await createAccount(),
    await createAccount(),
    await createAccount(),
  ];
  fill(full.home, Array(1000).fill(100));
  const [long = '', short = ''] = fill(talker.home, [100_000, 60]);
  return {
    cases: [
      {
        work: 'start to the inbox, beside a bare window of the browser',
        aim: 1.5,
        runs: 10,
        ours: () => startToInbox(empty.home, 'build'),
        floor: prepareBareWindow(),
      },
      {
        work: 'start to the inbox with 1,000 chats and 100,000 messages, beside an empty account',
        aim: 1.3,
        runs: 5,
        ours: () => startToInbox(full.home),
        floor: () => startToInbox(empty.home),
      },
      ...talk(() => startUser(talker), long, short),
    ],
    end,
  };
}

/** In an open window. */
function talk(start: () => Promise<User>, long: string, short: string): BenchCase[] {
  let user: User;
  const open = (id: string) => user.program.run(user.page, ({ chats }, id) => chats.open(id), id);
  return [
    {
      work: 'switch to a chat of 100,000 messages, beside one of 60',
      aim: 1.2,
      prepare: async () => {
        user = await start();
        await user.page.waitForSelector('nav');
      },
      ours: () => open(long),
      floor: () => open(short),
    },
    {
      work: 'the longest frame while scrolling through 1,000 messages',
      aim: 1,
      runs: 1,
      prepare: () => open(long),
      ours: () => user.program.run(user.page, ({ chats }) => chats.scrollUp(1000)),
      floor: () => ({ ms: LONGEST_FRAME_MS }),
    },
    {
      work: 'an own message on the screen, beside the next frame',
      // Were it a frame late, it would take twice as long.
      aim: 1.5,
      prepare: () => open(short),
      ours: () => user.program.run(user.page, ({ chats }, id) => chats.send(id), short),
      floor: () => user.program.run(user.page, ({ chats }) => chats.waitForFrame()),
    },
  ];
}

/** From the click on the program's icon to the first picture with the conversations. `build` is what `npm start` runs. */
async function startToInbox(
  home: string,
  folder: 'build' | 'build-road' = 'build-road',
): Promise<Measured> {
  const startedAt = Date.now();
  const command = [process.execPath, `${folder}/main/main.mjs`] as const;
  const program = await Program.start(home, {}, undefined, command);
  // Looks on from the first moment: whoever waits for the loaded page may come after the picture.
  const shownAt = await eventually(async () => {
    const target = program.browser.targets().find(it => it.url().includes('/main.html'));
    const page = (await target?.page()) as Page;
    return page.evaluate(async () => {
      const nextFrame = () => new Promise(requestAnimationFrame);
      while (!document.querySelector('nav')) {
        await nextFrame();
      }
      await nextFrame();
      return Date.now();
    });
  }, 5);
  await program.quit();
  return { ms: shownAt - startedAt };
}
