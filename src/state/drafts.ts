/** What the user has written and not sent, by conversation. It lives as long as the window. */
import { useSyncExternalStore } from 'react';

const drafts = new Map<string, string>();
const listeners = new Set<() => void>();

export const getDraftForConversation = (conversationKey: string): string =>
  drafts.get(conversationKey) ?? '';

/** The editor of an open conversation follows. */
export function updateDraftForConversation({
  conversationKey,
  draft,
}: {
  readonly conversationKey: string;
  readonly draft: string;
}): void {
  drafts.set(conversationKey, draft);
  for (const listener of listeners) {
    listener();
  }
}

export function subscribeToDrafts(listener: () => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

/** Whether there is more than white space. */
export const useHasDraft = (conversationKey: string): boolean =>
  useSyncExternalStore(
    subscribeToDrafts,
    () => getDraftForConversation(conversationKey).trim() !== '',
  );
