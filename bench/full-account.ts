/** Accounts that have been in use for long. */
import { readFileSync } from 'node:fs';
import path from 'node:path';
import { saveConversation } from '../src/main/database/conversations';
import { saveMessages } from '../src/main/database/messages';
import { setGlobalInstance } from '../src/main/database/open-instance';
import { openAndSetUpSQLCipher } from '../src/main/database/opening';
import { makeMessages } from './store';

/** Gives the account chats with so many messages each, and answers their ids. */
export function fill(home: string, messageCounts: readonly number[]): string[] {
  const userDataPath = path.join(home, 'mivra-development');
  const { key } = JSON.parse(readFileSync(path.join(userDataPath, 'config.json'), 'utf8'));
  const connection = openAndSetUpSQLCipher(path.join(userDataPath, 'sql', 'db.sqlite'), { key });
  setGlobalInstance(connection);
  let messageCount = 0;
  const ids = messageCounts.map((count, chat) => {
    const id = `c7${String(chat).padStart(64, '0')}`;
    const messages = makeMessages(messageCount, count);
    messageCount += count;
    saveMessages(
      messages.map(message => ({
        ...message,
        conversationId: id,
        ...(message.type === 'incoming' && { source: id }),
      })),
    );
    saveConversation({
      id,
      type: 'private',
      active_at: 1_700_000_000_000 + chat,
      lastMessage: messages.at(-1)?.body,
      isApproved: true,
      didApproveMe: true,
      profile: { displayName: `Contact ${chat}` },
    });
    return id;
  });
  setGlobalInstance(null);
  connection.close();
  return ids;
}
