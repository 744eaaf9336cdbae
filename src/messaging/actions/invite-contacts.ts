/** Brings contacts into a group. */

/** New members of a secret group. */
export async function submitForClosedGroup(
  _conversationId: string,
  _ids: readonly string[],
): Promise<void> {
  throw new Error('not built yet');
}

/** Sends each of them an invitation to the social group. */
export async function submitForOpenGroup(
  _conversationId: string,
  _ids: readonly string[],
): Promise<void> {
  throw new Error('not built yet');
}
