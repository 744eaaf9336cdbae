/** The message store beside plain SQL, each on an encrypted file of 100,000 messages that the bench makes. */
import type { MessageAttributes } from '../src/data/message-record';
import { getMessagesByConversation } from '../src/main/database/message-pages';
import { searchMessages } from '../src/main/database/message-search';
import { saveMessages } from '../src/main/database/messages';
import type { Connection } from '../src/main/database/open-instance';
import { openTestDatabase } from '../tests/support/database';
import type { BenchCase, BenchGroup } from './harness';

const MESSAGE_COUNT = 100_000;
const CONVERSATION_ID = `c7${'a'.repeat(64)}`;

const WORDS = (
  'the boat came back before dawn and nobody was at the quay we waited until noon then rang the bell twice ' +
  'water stood high between stones where children play maybe tomorrow you can bring bread salt rope and a lamp'
).split(' ');

export async function store(): Promise<BenchGroup> {
  const plain = openTestDatabase();
  // `saveMessages` names no database and writes to the one opened last, so this must come while
  // `plain` is the only one.
  saveMessages(makeMessages(0, MESSAGE_COUNT));
  removeMessageOrder(plain.connection);
  const indexed = openTestDatabase(plain.connection);
  // The last one opened is what the operations work on.
  const ours = openTestDatabase(plain.connection);
  return {
    cases: [openPages(indexed.connection), search(plain.connection), save(plain.connection)],
    end: () => {
      for (const database of [ours, indexed, plain]) {
        database.end();
      }
    },
  };
}

/** What a plain database has not got. */
function removeMessageOrder(connection: Connection): void {
  // SQLite drops along with a table only those triggers that sit on it, so the three are named one
  // by one. Without IF EXISTS, a name that the schema no longer has makes the bench fail here.
  connection.exec(`
    DROP TRIGGER message_order_on_insert;
    DROP TRIGGER message_order_on_delete;
    DROP TRIGGER message_order_on_update;
    DROP TABLE message_order;
    DROP TABLE ordered_conversations;
  `);
}

/**
 * The range leaves out its end: 1000 and 1000 give the numbers 1000 to 1999. Callers who add
 * batches go on from there, or times and texts repeat.
 */
export function makeMessages(firstNumber: number, count: number): MessageAttributes[] {
  return Array.from({ length: count }, (_, index) => makeMessage(firstNumber + index));
}

/** The higher its number, the newer the message. Its words come from the number too: every run has the same texts. */
function makeMessage(number: number): MessageAttributes {
  const isIncoming = number % 2 === 1;
  const sentAt = 1_700_000_000_000 + 1000 * number;
  // The number is the step through the 40 words. Number 1 takes twelve neighbours, from "nobody
  // was at" on, number 2 takes every second word, and number 40 takes "the" twelve times.
  const words = Array.from(
    { length: 12 },
    (_, place) => WORDS[(number * (place + 7)) % WORDS.length],
  );
  // Only the id differs from run to run. The last word of the body is what `search` looks for:
  // numbers 42, 142, 242 and so on end in hundred42, which makes 1,000 of 100,000.
  return {
    id: crypto.randomUUID(),
    conversationId: CONVERSATION_ID,
    type: isIncoming ? 'incoming' : 'outgoing',
    direction: isIncoming ? 'incoming' : 'outgoing',
    source: isIncoming ? CONVERSATION_ID : `c7${'b'.repeat(64)}`,
    sent_at: sentAt,
    received_at: sentAt + 300,
    unread: 0,
    expireTimer: 0,
    body: `${words.join(' ')} hundred${number % 100}`,
    messageHash: 'h'.repeat(43),
    sent: 1,
    sent_to: [CONVERSATION_ID],
    synced: 1,
    hasAttachments: 0,
    hasFileAttachments: 0,
    hasVisualMediaAttachments: 0,
  };
}

function openPages(indexed: Connection): BenchCase {
  // With it, plain SQL finds a page without reading the whole conversation. The real schema has no such index.
  indexed.exec(
    'CREATE INDEX bench_time ON messages (conversationId, COALESCE(serverTimestamp, sent_at, received_at))',
  );
  // The expression in ORDER BY must stay the same as in the index above, or SQLite cannot use the
  // index and sorts the whole conversation for each page. `pluck` gives the bare JSON text instead
  // of a row object.
  const select = indexed
    .prepare<[string], string>(
      `SELECT json FROM messages WHERE conversationId = ?
        ORDER BY COALESCE(serverTimestamp, sent_at, received_at) DESC LIMIT 60`,
    )
    .pluck();
  return {
    work: '100 times a page of 60 messages of 100,000',
    aim: 1.5,
    ours: () => repeat(100, () => getMessagesByConversation(CONVERSATION_ID)),
    floor: () => repeat(100, () => select.all(CONVERSATION_ID).map(json => JSON.parse(json))),
  };
}

/** One page is read too fast to be timed by itself. */
function repeat(times: number, work: () => unknown): void {
  for (let time = 0; time < times; time += 1) {
    work();
  }
}

function search(plain: Connection): BenchCase {
  // Ordering by time means that all 1,000 matches have to be found before the limit cuts them to
  // 200.
  const select = plain.prepare<[string], { json: string }>(
    `SELECT messages.json, snippet(messages_fts, 1, '<<left>>', '<<right>>', '...', 5)
      FROM messages_fts JOIN messages ON messages.rowid = messages_fts.rowid
      WHERE messages_fts MATCH ?
      ORDER BY COALESCE(serverTimestamp, sent_at, received_at) DESC LIMIT 200`,
  );
  return {
    work: 'search 100,000 messages for a word in every hundredth',
    aim: 1.5,
    // The star asks for a prefix, yet no other word fits, since the numbers end at 99. A search
    // for hundred4* would also find hundred40 to hundred49.
    ours: () => searchMessages('hundred42*', 200),
    floor: () => select.all('"hundred42"*').map(({ json }) => JSON.parse(json)),
  };
}

function save(plain: Connection): BenchCase {
  // Both sides draw from this one counter, so no batch repeats the times of another: the first
  // starts at 101,000, the second at 102,000. Making the messages counts in the time of both.
  let last = MESSAGE_COUNT;
  const next = () => {
    last += 1000;
    return makeMessages(last, 1000);
  };
  const insert = plain.prepare(
    `INSERT INTO messages (
        id, json, conversationId, type, source, sent_at, received_at, unread, expireTimer, body, sent,
        hasAttachments, hasFileAttachments, hasVisualMediaAttachments
      ) VALUES (
        $id, $json, $conversationId, $type, $source, $sent_at, $received_at, $unread, $expireTimer, $body, $sent,
        $hasAttachments, $hasFileAttachments, $hasVisualMediaAttachments
      )`,
  );
  // One transaction for the whole batch. Otherwise SQLite would commit after each row, and the
  // floor would mostly measure 1,000 commits.
  const insertAll = plain.transaction((messages: MessageAttributes[]) => {
    for (const message of messages) {
      // The whole message goes into `json` as text. Members that the statement does not name, such
      // as `sent_to`, are not bound.
      insert.run({ ...message, json: JSON.stringify(message) });
    }
  });
  return {
    work: 'save 1,000 messages',
    aim: 2,
    ours: () => saveMessages(next()),
    floor: () => insertAll(next()),
  };
}
