/** Full-text search over message bodies. */
import { cutText } from '../../core/cut-text';
import type { MessageAttributes, SearchHit } from '../../data/message-record';
import { IN_CONVERSATION, orderAllMessages, orderConversation } from './message-order';
import { prepare } from './open-instance';
import { readRecord } from './stored-records';

const DEFAULT_LIMIT_IN_CONVERSATION = 100;

/**
 * In bytes, since SQLite counts characters up to a NUL only. The engine's own snippets take time by the square of the
 * matches, and anybody can send a text that holds one word thousands of times: nobody else would get an answer for minutes.
 */
const LONGEST_FOR_SNIPPET = 5000;

/**
 * These scripts set no blanks between words. The index takes a whole sentence for one word, of which it finds nothing but
 * the beginning. So all texts are looked through, which takes a second for a million of them.
 */
const UNSPACED =
  /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Thai}\p{Script=Lao}\p{Script=Khmer}\p{Script=Myanmar}]/u;

/** The newest hits are chosen first, so that only they are read and have their snippet made. */
const chooseNewest = (condition: string) => `
  WITH newest AS MATERIALIZED (
    SELECT place.message, place.time FROM messages_fts
      CROSS JOIN message_order AS place ON place.message = messages_fts.rowid
      WHERE ${condition}
      ORDER BY place.time DESC, place.message DESC LIMIT ?
  )`;

/** The plus sign keeps the index from running the query anew for each of them. */
function searchStatement(condition: string, snippetTokens: number): string {
  return `
    ${chooseNewest(`messages_fts MATCH ? ${condition}`)}
    SELECT
      messages.json,
      CASE WHEN octet_length(messages.body) <= ${LONGEST_FOR_SNIPPET}
        THEN snippet(messages_fts, 1, '<<left>>', '<<right>>', '...', ${snippetTokens})
      END AS snippet
    FROM messages_fts
      JOIN newest ON newest.message = +messages_fts.rowid
      CROSS JOIN messages ON messages.rowid = newest.message
    WHERE messages_fts MATCH ?
    ORDER BY newest.time DESC, newest.message DESC`;
}

function scanStatement(wordCount: number, condition: string): string {
  const hasWord = "messages_fts.body LIKE '%' || ? || '%'";
  return `
    ${chooseNewest(`${Array(wordCount).fill(hasWord).join(' AND ')} ${condition}`)}
    SELECT messages.json, NULL AS snippet
    FROM newest CROSS JOIN messages ON messages.rowid = newest.message
    ORDER BY newest.time DESC, newest.message DESC`;
}

export function searchMessages(query: string, limit: number): SearchHit[] {
  if (!limit) {
    throw new Error('searchMessages limit must be set');
  }
  orderAllMessages();
  return search(query, '', 5, limit);
}

export function searchMessagesInConversation(
  query: string,
  conversationId: string,
  limit?: number,
): SearchHit[] {
  orderConversation(conversationId);
  const condition = `AND ${IN_CONVERSATION}`;
  return search(query, condition, 15, conversationId, limit || DEFAULT_LIMIT_IN_CONVERSATION);
}

/**
 * Callers send words as `word*`. In double quotes a word is text whatever it holds, so that neither an operator's name
 * nor a backslash breaks the query. All else is left to the engine's own language, which knows no NUL.
 */
function toMatch(query: string): string {
  return query
    .replaceAll('\0', '')
    .replace(/(?<!\S)([^\s"()*]*)\*(?!\S)/g, (_, word: string) => word && `"${word}"*`)
    .trim();
}

/** The values are those of the condition, and the limit. */
function search(
  query: string,
  condition: string,
  snippetTokens: number,
  ...values: unknown[]
): SearchHit[] {
  const match = toMatch(query);
  if (!match) {
    return [];
  }
  if (UNSPACED.test(match)) {
    const words = match.match(/[^\s"()*]+/g) ?? [];
    const hits = readHits(scanStatement(words.length, condition), ...words, ...values);
    return hits.map(([message]) => ({ ...message, snippet: cutAround(message.body ?? '', words) }));
  }
  const hits = readHits(searchStatement(condition, snippetTokens), match, ...values, match);
  return hits.map(([message, snippet]) => ({
    ...message,
    snippet: snippet ?? cutExcerpt(message.body ?? '', match),
  }));
}

function readHits(sql: string, ...values: unknown[]): [MessageAttributes, string | null][] {
  return prepare<{ json: string; snippet: string | null }>(sql)
    .all(...values)
    .flatMap(({ json, snippet }) => {
      const message = readRecord<MessageAttributes>(json);
      return message ? [[message, snippet]] : [];
    });
}

/** Some words around the first match, or the beginning of a text that has it with other accents only. */
function cutExcerpt(text: string, match: string): string {
  const words = match.match(/[\p{L}\p{N}]+/gu) ?? [];
  const pattern = `(?<![\\p{L}\\p{N}])(?:${words.join('|')})[\\p{L}\\p{N}]{0,30}`;
  const { 0: hit, index } = new RegExp(pattern, 'iu').exec(text) ?? { 0: '', index: 0 };
  const end = index + hit.length;
  const before = text.slice(Math.max(0, index - 20), index).replace(/^\S*/, '');
  const after = text.slice(end, end + 60).replace(/\S*$/, '');
  return `${index > 0 ? '...' : ''}${before}${hit && `<<left>>${hit}<<right>>`}${after}...`;
}

/** The text around the first match where no blank tells words apart. What the line has no room for is cut there. */
function cutAround(text: string, words: readonly string[]): string {
  const word = words.find(each => UNSPACED.test(each)) ?? '';
  const start = Math.max(0, text.toLowerCase().indexOf(word));
  const end = start + word.length;
  const before = text.slice(Math.max(0, start - 8), start).replace(/^[\udc00-\udfff]/, '');
  const after = cutText(text.slice(end), 60);
  return `${start > 8 ? '...' : ''}${before}<<left>>${text.slice(start, end)}<<right>>${after}`;
}
