/** What the user changes in a closed group on this device. */

/** `members` are all that the group shall have. Completes when the changes are on their way. */
export async function initiateClosedGroupUpdate(
  _groupId: string,
  _groupName: string,
  _members: readonly string[],
): Promise<void> {
  throw new Error('not built yet');
}
