/**
 * Starts as the program does, tells with which of the given passwords, and then changes it over and over. Before and after
 * each change it tells what comes. The empty text stands for no password.
 */
import { readdirSync } from 'node:fs';
import path from 'node:path';
import { startupFailureSurroundings } from '../../src/main/database/startup-failure';
import { changePassword, isLocked, logIn, openDatabase } from '../../src/main/database-key';
import { userDataPath } from '../../src/main/user-config';
import { connectToDatabaseHere } from './database';

const [, , ...passwords] = process.argv;
const messages = { passwordNotSet: 'not set' };
const told: string[] = [];
const tell = (news: object) => new Promise(sent => process.send?.(news, sent));

connectToDatabaseHere();
startupFailureSurroundings.fill({
  showMessageBox: async ({ message }) => told.push(message),
  writeClipboard: async () => {},
  showNotification: async () => {},
  closeMainWindow: async () => {},
  eraseUserData: async () => {},
  askForPassword: () => {},
  exit: code => process.exit(code),
});

let current = '';
if (await isLocked(messages)) {
  current = await findPassword();
} else {
  await openDatabase(messages);
}
await tell({ current, told, files: readdirSync(path.join(userDataPath, 'sql')) });
for (;;) {
  for (const next of ['', 'first', 'second']) {
    if (next !== current) {
      await tell({ next });
      await changePassword(next || null, current || null);
      current = next;
      await tell({ current });
    }
  }
}

async function findPassword(): Promise<string> {
  for (const password of passwords) {
    const isRight = await logIn(messages, password).then(
      () => true,
      () => false,
    );
    if (isRight) {
      return password;
    }
  }
  return 'unknown';
}
