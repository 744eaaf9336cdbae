/** The database as the main window's page reaches it. */
import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { openForReading } from '../../src/main/database/opening';
import { createAccount } from './support/accounts';
import { clickToClose, eventually, findPage } from './support/inspector';
import { endPrograms, Program } from './support/program';

let home: string;
let program: Program;

beforeAll(async () => {
  ({ home } = await createAccount());
  program = await Program.start(home);
});
afterAll(endPrograms);

test('what a page stores comes back as it went, also after a restart', async () => {
  const page = await program.page('main');
  const stored = await program.run(page, async ({ Data, Storage, saveMessage }) => {
    await new Promise<void>(ready => Storage.onready(ready));
    await Storage.put('nothing', null);
    await Data.createOrUpdateItem({ id: 'fields', value: 'ü€😀', none: null, absent: undefined });
    await saveMessage({ id: 'm1', conversationId: 'c7', body: 'hello', sent: true });
    return true;
  });
  expect(stored).toBe(true);
  await program.quit();

  program = await Program.start(home);
  const next = await program.page('main');
  const read = await program.run(next, async ({ Data, Storage }) => {
    await new Promise<void>(ready => Storage.onready(ready));
    const { pubKey, privKey } = Storage.get('identityKey') as Record<string, Uint8Array>;
    return {
      areBytes: pubKey instanceof Uint8Array && privKey instanceof Uint8Array,
      firstByte: pubKey?.[0],
      nothing: Storage.get('nothing', 'default'),
      fields: await Data.getItemById('fields'),
      missing: (await Data.getItemById('missing')) === null,
      noMessage: (await Data.getFirstUnreadMessageIdInConversation('c7')) === undefined,
      messages: await Data.searchMessages('hel*', 10),
    };
  });
  expect(read).toEqual({
    areBytes: true,
    firstByte: 0xc7,
    nothing: null,
    fields: { id: 'fields', value: 'ü€😀', none: null },
    missing: true,
    noMessage: true,
    messages: [
      { id: 'm1', conversationId: 'c7', body: 'hello', sent: 1, snippet: '<<left>>hello<<right>>' },
    ],
  });
});

/** In the last page of this table, while the program is closed. */
function damage(table: string): void {
  const { key } = JSON.parse(readFileSync(path.join(program.userDataPath, 'config.json'), 'utf8'));
  const file = path.join(program.userDataPath, 'sql', 'db.sqlite');
  const database = openForReading(file, key);
  const readPage = database.prepare('SELECT MAX(pageno) FROM dbstat WHERE name = ?');
  const number = Number(readPage.pluck().get(table));
  database.close();
  const stored = readFileSync(file);
  stored.fill(0, (number - 1) * 4096 + 100, (number - 1) * 4096 + 200);
  writeFileSync(file, stored);
}

test('a damaged search index is found and built anew while the window is open', async () => {
  await program.run(await program.page('main'), ({ saveMessage }) =>
    saveMessage({ id: 'm2', conversationId: 'c7', body: 'whale' }),
  );
  await program.quit();
  damage('messages_fts_data');

  program = await Program.start(home);
  const page = await program.page('main');
  await eventually(async () => {
    const found = await program.run(page, ({ Data }) => Data.searchMessages('whale*', 10));
    expect(found).toHaveLength(1);
  });
  // The index takes new messages, too.
  await program.run(page, ({ saveMessage }) =>
    saveMessage({ id: 'm3', conversationId: 'c7', body: 'whale' }),
  );
  expect(await program.run(page, ({ Data }) => Data.searchMessages('whale*', 10))).toHaveLength(2);
});

test('damage that nothing repairs closes the window, since it could store nothing more', async () => {
  const page = await program.page('main');
  await program.run(page, async ({ saveMessage }) => {
    for (let number = 0; number < 20; number += 1) {
      const body = 'hello '.repeat(1000);
      await saveMessage({ id: `m${number}`, conversationId: 'c7', body });
    }
  });
  await program.quit();
  damage('messages');

  program = await Program.start(home);
  const failure = await findPage(program.browser, 'message-box');
  await failure.locator('::-p-text(is damaged)').wait();
  expect(await program.browser.pages()).toHaveLength(1);
  await clickToClose(failure, 'button::-p-text(Copy error and quit)');
  expect(await program.ended).toBe(1);
});

test('a database that does not open can be cleared, after a second question', async () => {
  const { home, userDataPath } = await createAccount();
  const config = path.join(userDataPath, 'config.json');
  const database = path.join(userDataPath, 'sql', 'db.sqlite');
  const { key, ...others } = JSON.parse(readFileSync(config, 'utf8'));
  writeFileSync(config, JSON.stringify({ ...others, key: key.replaceAll(/\d/g, '0') }));

  const startAndClear = async (secondAnswer: string) => {
    const program = await Program.start(home);
    const failure = await findPage(program.browser, 'message-box');
    await failure.locator('::-p-text(db is not set)').wait();
    // The main window could only say that something went wrong.
    await eventually(async () => expect(await program.browser.pages()).toHaveLength(1));
    await clickToClose(failure, 'button::-p-text(Clear Data)');
    await eventually(() => expect(failure.isClosed()).toBe(true));
    const question = await findPage(program.browser, 'message-box');
    await question.locator('::-p-text(permanently erases)').wait();
    await clickToClose(question, `button::-p-text(${secondAnswer})`);
    expect(await program.ended).toBe(1);
  };
  await startAndClear('Cancel');
  expect([existsSync(config), existsSync(database)]).toEqual([true, true]);
  await startAndClear('Clear Data');
  // The browser's profile goes, too: the account's wallet address stands there.
  expect(existsSync(userDataPath)).toBe(false);
});
