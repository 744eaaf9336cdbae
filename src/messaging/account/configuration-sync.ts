/** Tells our other devices what we have: profile, contacts, groups and rooms. */

/** Sends it when the last time is two days ago. */
export async function syncConfigurationIfNeeded(): Promise<void> {
  throw new Error('not built yet');
}

/** Never fails. Gives false when nothing was sent. */
export async function forceSyncConfigurationNowIfNeeded(
  _waitForMessageSent = false,
): Promise<boolean> {
  throw new Error('not built yet');
}
