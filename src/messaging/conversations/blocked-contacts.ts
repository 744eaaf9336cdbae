/** The contacts and secret groups that the user blocked. */
import type { PubKey } from '../../core/pubkey';

type Id = string | PubKey;

/** Asked at once, the lists are empty until they are loaded; what waits loads them first. */
export const BlockedNumberController = {
  async load(): Promise<void> {
    throw new Error('not built yet');
  },
  reset(): void {
    throw new Error('not built yet');
  },
  isBlocked(_id: Id): boolean {
    throw new Error('not built yet');
  },
  isGroupBlocked(_id: Id): boolean {
    throw new Error('not built yet');
  },
  async isBlockedAsync(_id: Id): Promise<boolean> {
    throw new Error('not built yet');
  },
  async block(_id: Id): Promise<void> {
    throw new Error('not built yet');
  },
  async unblock(_id: Id): Promise<void> {
    throw new Error('not built yet');
  },
  async blockGroup(_id: Id): Promise<void> {
    throw new Error('not built yet');
  },
  async unblockGroup(_id: Id): Promise<void> {
    throw new Error('not built yet');
  },
  async setBlocked(_id: Id, _isBlocked: boolean): Promise<void> {
    throw new Error('not built yet');
  },
  async setGroupBlocked(_id: Id, _isBlocked: boolean): Promise<void> {
    throw new Error('not built yet');
  },
  async unblockAll(_ids: readonly Id[]): Promise<void> {
    throw new Error('not built yet');
  },
  getBlockedNumbers(): string[] {
    throw new Error('not built yet');
  },
  getBlockedGroups(): string[] {
    throw new Error('not built yet');
  },
};
