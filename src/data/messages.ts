/** What can be asked about messages without a model of them. */
import { channels } from './channel';
import type { SearchHit } from './message-record';

export async function getLastMessageIdInConversation(
  conversationId: string,
): Promise<string | null> {
  return (await channels.getLastMessagesByConversation(conversationId, 1))[0]?.id ?? null;
}

/** A message stands where its first hit stood. */
export async function searchMessages(query: string, limit: number): Promise<SearchHit[]> {
  const hits = await channels.searchMessages(query, limit);
  const ids = new Set<string>();
  return hits.filter(({ id }) => ids.size < ids.add(id).size);
}
