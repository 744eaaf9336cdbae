/** Full-text search over message bodies. */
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
 * The newest matches are chosen first, so that only they are read and have their snippet made. The plus sign keeps the
 * index from running the query anew for each of them.
 */
function searchStatement(condition: string, snippetTokens: number): string {
  return `
    WITH newest AS MATERIALIZED (
      SELECT place.message, place.time FROM messages_fts
        CROSS JOIN message_order AS place ON place.message = messages_fts.rowid
        WHERE messages_fts MATCH ? ${condition}
        ORDER BY place.time DESC, place.message DESC LIMIT ?
    )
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

const SEARCH = searchStatement('', 5);
const SEARCH_IN_CONVERSATION = searchStatement(`AND ${IN_CONVERSATION}`, 15);

export function searchMessages(query: string, limit: number): SearchHit[] {
  if (!limit) {
    throw new Error('searchMessages limit must be set');
  }
  const match = toMatch(query);
  orderAllMessages();
  return match ? search(SEARCH, match, limit) : [];
}

export function searchMessagesInConversation(
  query: string,
  conversationId: string,
  limit?: number,
): SearchHit[] {
  const match = toMatch(query);
  orderConversation(conversationId);
  return match
    ? search(SEARCH_IN_CONVERSATION, match, conversationId, limit || DEFAULT_LIMIT_IN_CONVERSATION)
    : [];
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

function search(sql: string, match: string, ...values: unknown[]): SearchHit[] {
  return prepare<{ json: string; snippet: string | null }>(sql)
    .all(match, ...values, match)
    .flatMap(({ json, snippet }) => {
      const message = readRecord<MessageAttributes>(json);
      return message
        ? { ...message, snippet: snippet ?? cutExcerpt(message.body ?? '', match) }
        : [];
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
