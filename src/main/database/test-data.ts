/** Fills the database with made-up conversations and messages, for trying out a large one. */
import type { StoredConversation } from '../../data/conversation-record';
import type { MessageAttributes } from '../../data/message-record';
import { getConversationCount, saveConversation } from './conversations';
import { getMessageCount, saveMessage } from './messages';

const FILLER =
  'The tide goes out before dawn and leaves the harbour floor to the gulls. By noon the boats lie on their sides, ' +
  'ropes slack, and children walk where the ferry turned the evening before. Then the water comes back without a ' +
  'sound, lifts one hull after the other, and nobody can say when it began.';

/** Gives the numbers that the new conversations are named by. */
export function fillWithTestData(conversationCount: number, messageCount: number): number[] {
  logCounts('before');
  const now = Date.now();
  const numbers = Array.from({ length: conversationCount }, (_, index) => now - 1000 * index);
  numbers.forEach((number, index) => {
    trySave(() => saveConversation(makeConversation(number, now - index)));
  });
  for (let index = 0; index < messageCount && numbers.length > 0; index += 1) {
    const number = numbers[Math.floor(Math.random() * numbers.length)] as number;
    trySave(() => saveMessage(makeMessage(index, number, now)));
  }
  logCounts('after');
  return numbers;
}

function makeConversation(number: number, activeAt: number): StoredConversation {
  return {
    id: `c7${number}`,
    type: 'group',
    members: [],
    active_at: activeAt,
    name: String(activeAt),
    profileName: String(activeAt),
  };
}

function makeMessage(index: number, conversationNumber: number, now: number): MessageAttributes {
  const start = Math.floor(Math.random() * FILLER.length);
  return {
    id: String(now - 1000 * index),
    conversationId: `c7${conversationNumber}`,
    source: String(conversationNumber),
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
  };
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
