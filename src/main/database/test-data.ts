/** Fills the database with made-up conversations and messages, for trying out a large one. */
import { getConversationCount, saveConversation } from './conversations';
import { getMessageCount, saveMessage } from './messages';

const FILLER =
  'The tide goes out before dawn and leaves the harbour floor to the gulls. By noon the boats lie on their sides, ' +
  'ropes slack, and children walk where the ferry turned the evening before. Then the water comes back without a ' +
  'sound, lifts one hull after the other, and nobody can say when it began.';

export function fillWithTestData(conversationCount: number, messageCount: number): number[] {
  logCounts('before');
  const now = Date.now();

  const numbers: number[] = [];
  for (let index = 0; index < conversationCount; index += 1) {
    const number = now - 1000 * index;
    const activeAt = now - index;
    trySave(() =>
      saveConversation({
        id: `c7${number}`,
        type: 'group',
        members: [],
        active_at: activeAt,
        name: String(activeAt),
        profileName: String(activeAt),
      }),
    );
    numbers.push(number);
  }

  for (let index = 0; index < messageCount && numbers.length > 0; index += 1) {
    const number = numbers[Math.floor(Math.random() * numbers.length)];
    const start = Math.floor(Math.random() * FILLER.length);
    trySave(() =>
      saveMessage({
        id: String(now - 1000 * index),
        conversationId: `c7${number}`,
        source: String(number),
        type: 'outgoing',
        unread: 1,
        sent: 0,
        sent_at: now,
        received_at: now,
        serverId: 0,
        serverTimestamp: 0,
        expireTimer: 0,
        hasAttachments: 0,
        hasFileAttachments: 0,
        hasVisualMediaAttachments: 0,
        body: `fake body ${index} ${FILLER.slice(start, start + 100)} ${now}`,
      }),
    );
  }

  logCounts('after');
  return numbers;
}

function trySave(save: () => void): void {
  try {
    save();
  } catch (error) {
    console.error('fillWithTestData: not saved:', (error as Error).message);
  }
}

function logCounts(moment: string): void {
  console.log(
    `fillWithTestData ${moment}: ${getConversationCount()} conversations, ${getMessageCount()} messages`,
  );
}
