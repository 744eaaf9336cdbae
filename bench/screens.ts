/** What the user waits for in the window. */
import { readFileSync } from 'node:fs';
import path from 'node:path';
import { saveConversation } from '../src/main/database/conversations';
import { saveMessages } from '../src/main/database/messages';
import { setGlobalInstance } from '../src/main/database/open-instance';
import { openAndSetUpSQLCipher } from '../src/main/database/opening';
import { createAccount } from '../tests/road/support/accounts';
import { Program } from '../tests/road/support/program';
import type { BenchGroup, Measured } from './harness';
import { prepareProgram } from './program';
import { makeMessages } from './store';

const CHAT_COUNT = 1000;
const MESSAGES_PER_CHAT = 100;

export async function screens(): Promise<BenchGroup> {
  const end = await prepareProgram();
  const [full, empty] = [await createAccount(), await createAccount()];
  fill(path.join(full.home, 'mivra-development'));
  return {
    cases: [
      {
        work: 'start to the inbox with 1,000 chats and 100,000 messages, beside an empty account',
        aim: 1.3,
        runs: 5,
        ours: () => startToInbox(full.home),
        floor: () => startToInbox(empty.home),
      },
    ],
    end,
  };
}

function fill(userDataPath: string): void {
  const { key } = JSON.parse(readFileSync(path.join(userDataPath, 'config.json'), 'utf8'));
  const connection = openAndSetUpSQLCipher(path.join(userDataPath, 'sql', 'db.sqlite'), { key });
  setGlobalInstance(connection);
  for (let chat = 0; chat < CHAT_COUNT; chat += 1) {
    const id = `c7${String(chat).padStart(64, '0')}`;
    const messages = makeMessages(chat * MESSAGES_PER_CHAT, MESSAGES_PER_CHAT);
    saveMessages(messages.map(message => ({ ...message, conversationId: id })));
    saveConversation({
      id,
      type: 'private',
      active_at: 1_700_000_000_000 + chat,
      lastMessage: messages.at(-1)?.body,
      isApproved: true,
      didApproveMe: true,
      profile: { displayName: `Contact ${chat}` },
    });
  }
  setGlobalInstance(null);
  connection.close();
}

/** From the click on the program's icon to the first picture with the conversations. */
async function startToInbox(home: string): Promise<Measured> {
  const startedAt = Date.now();
  const program = await Program.start(home);
  const page = await program.page('main');
  const shownAt = await page.evaluate(async () => {
    const nextFrame = () => new Promise(requestAnimationFrame);
    while (!document.querySelector('nav')) {
      await nextFrame();
    }
    await nextFrame();
    return Date.now();
  });
  await program.quit();
  return { ms: shownAt - startedAt };
}
