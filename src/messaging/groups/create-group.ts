/** Makes a closed group and invites its members. */

/** Opens the new group in the end. */
export async function createClosedGroup(
  _groupName: string,
  _members: readonly string[],
): Promise<void> {
  throw new Error('not built yet');
}
