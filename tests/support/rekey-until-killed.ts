/** Gives the database of a folder one key after the other, over and over. It opens with the first. */
import { saveMessage } from '../../src/main/database/messages';
import { initializeSql, setSQLPassword } from '../../src/main/database/start';

const [, , configDir = '', ...keys] = process.argv;
initializeSql({ configDir, key: keys[0] ?? '' });
saveMessage({ id: 'm1', conversationId: 'c7', body: 'needle' });
for (let turn = 1; ; turn += 1) {
  setSQLPassword(keys[turn % keys.length] ?? '');
}
