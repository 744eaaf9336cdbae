/** Saves messages into the database of a folder, one after another, and tells each id that is saved. */
import { saveMessage } from '../../src/main/database/messages';
import { initializeSql } from '../../src/main/database/start';

const [, , configDir = '', key = ''] = process.argv;
initializeSql({ configDir, key });
for (let number = 0; ; number += 1) {
  const id = saveMessage({ id: `m${number}`, conversationId: 'c7', body: 'word '.repeat(500) });
  await new Promise(sent => process.send?.(id, sent));
}
