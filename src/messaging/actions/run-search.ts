/** Finds conversations by their names and messages by their words, for the search box. */
import { log } from '../../core/log';
import { getOurPubKeyStrFromCache } from '../../core/own-identity';
import { cleanSearchTerm } from '../../core/search-term';
import { Data } from '../../data/data';
import type { SearchHit } from '../../data/message-record';
import { type SearchResult, searchFinished } from '../../state/search';
import { getConversationController } from '../conversations/controller';

/** Words that narrow a search elsewhere. Here they are only left out. */
const FILTER_WORD = /^(?:query|from|before|after):/i;

const HITS_PER_LETTER = 50;
const MAX_HITS = 200;

/** Shows what was found, unless the user has typed on meanwhile. */
export async function search(query: string): Promise<void> {
  try {
    const result = await doSearch(query);
    globalThis.inboxStore?.dispatch(searchFinished(result));
  } catch (error) {
    log.error('The search failed:', error);
  }
}

async function doSearch(query: string): Promise<SearchResult> {
  const text = query
    .split(' ')
    .filter(word => !FILTER_WORD.test(word))
    .join(' ')
    .trim();
  if (!text) {
    return { query, contactsAndGroups: [], messages: [] };
  }
  const [contactsAndGroups, messages] = await Promise.all([
    findConversations(text),
    findMessages(text),
  ]);
  return { query, contactsAndGroups, messages };
}

/** Groups first, then we ourselves, then the contacts. */
async function findConversations(text: string): Promise<string[]> {
  const found = await Data.searchConversations(text);
  const groups = found.filter(({ type }) => type === 'group');
  const contacts = found.filter(({ type }) => type !== 'group');
  const ourId = getOurPubKeyStrFromCache();
  const isForUs =
    i18n('noteToSelf').toLowerCase().includes(text.toLowerCase()) &&
    getConversationController().get(ourId)?.isActive();
  const inOrder = [...groups, ...(isForUs ? [{ id: ourId }] : []), ...contacts];
  return [...new Set(inOrder.map(({ id }) => id))];
}

async function findMessages(text: string): Promise<SearchHit[]> {
  const limit = Math.min(HITS_PER_LETTER * text.length, MAX_HITS);
  try {
    const found = await Data.searchMessages(cleanSearchTerm(text), limit);
    // Of a deleted message only the words are left that say so.
    return found.filter(({ isDeleted }) => !isDeleted);
  } catch (error) {
    log.warn('queryMessages failed with', (error as Error).message);
    return [];
  }
}
