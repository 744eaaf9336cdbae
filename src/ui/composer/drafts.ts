/** What the user has written and not sent, by conversation. It lives as long as the window. */

const drafts = new Map<string, string>();

export const getDraftForConversation = (conversationKey: string | undefined): string =>
  (conversationKey && drafts.get(conversationKey)) || '';

export function updateDraftForConversation({
  conversationKey,
  draft,
}: {
  readonly conversationKey: string;
  readonly draft: string;
}): void {
  drafts.set(conversationKey, draft);
}
