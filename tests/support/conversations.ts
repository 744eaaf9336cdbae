/**
 * An account with its conversations on a database of its own. What they call above themselves, and what they tell the
 * store of the screens, is written down.
 */
import { vi } from 'vitest';
import messages from '../../_locales/en/messages.json';
import { setupi18n } from '../../src/core/i18n';
import { identitySources } from '../../src/core/own-identity';
import { initData } from '../../src/data/channel';
import type { ConversationAttributes } from '../../src/data/conversation-record';
import { Storage } from '../../src/data/item-store';
import { initializeAttachmentLogic } from '../../src/messaging/attachments/local-files';
import { BlockedNumberController } from '../../src/messaging/conversations/blocked-contacts';
import { getConversationController } from '../../src/messaging/conversations/controller';
import type { ConversationModel } from '../../src/messaging/conversations/conversation';
import {
  type ConversationsSurroundings,
  conversationsSurroundings,
} from '../../src/messaging/conversations/surroundings';
import type { MivraStore } from '../../src/state/store';
import { openTestDatabase, type TestDatabase } from './database';
import { userFiles } from './page-connection';

export const us = `c7${'0'.repeat(64)}`;
export const alice = `c7${'a'.repeat(64)}`;
export const bob = `c7${'b'.repeat(64)}`;
export const group = `c7${'c'.repeat(64)}`;
export const room = 'publicChat:main@http://rooms.test';

/** Where files lie, as the page knows them. */
export const filesFolder = '/home/user/mivra/attachments.noindex';

export const surroundings = {
  sendChatMessage: vi.fn<ConversationsSurroundings['sendChatMessage']>(async () => {}),
  sendExpirationTimerUpdate: vi.fn(async () => {}),
  sendReadReceipt: vi.fn(async () => {}),
  sendTypingMessage: vi.fn(async () => {}),
  sendMessageRequestResponse: vi.fn(async () => {}),
  sendSyncCopy: vi.fn(async () => {}),
  forgetDeletedSends: vi.fn(async () => {}),
  forceSyncConfigurationNowIfNeeded: vi.fn(async () => {}),
  handleCachedEnvelopesOf: vi.fn(async () => {}),
  leaveClosedGroup: vi.fn(async () => {}),
  removeRoomFromPolledRooms: vi.fn(),
  addNotification: vi.fn(),
  clearByConversationID: vi.fn(),
  clearByMessageId: vi.fn(),
  clearIncomingCall: vi.fn(),
  isOnline: vi.fn(() => true),
} satisfies ConversationsSurroundings;

/** What the store of the screens was told, as action and payload. */
export const actions: { readonly type: string; readonly payload: unknown }[] = [];

let database: TestDatabase;

/** The account has a conversation with itself, and the given ones. Times are fake from here. */
export async function openAccount(
  ...conversations: (Pick<ConversationAttributes, 'id' | 'type'> &
    Partial<ConversationAttributes>)[]
): Promise<TestDatabase> {
  vi.useFakeTimers({ now: 1_800_000_000_000 });
  vi.clearAllMocks();
  initData();
  userFiles.clear();
  // It may be there from an earlier test.
  await initializeAttachmentLogic().catch(() => {});
  database = openTestDatabase();
  globalThis.i18n = setupi18n('en', messages);
  identitySources.fill({
    getItemById: async () => null,
    getNumber: () => us,
    getSetting: () => us,
    getConversation: () => ({ profile: { displayName: 'Me' } }),
    getLatestClosedGroupEncryptionKeyPair: async () => undefined,
  });
  conversationsSurroundings.fill(surroundings);
  await Storage.fetch();
  await getConversationController().load();
  for (const record of [{ id: us, type: 'private' } as const, ...conversations]) {
    const conversation = getConversationController().getOrCreate(record.id, record.type);
    await conversation.initialPromise;
    conversation.set(record);
    await conversation.commit();
  }
  globalThis.inboxStore = {
    dispatch: (action: (typeof actions)[number]) => actions.push(action),
  } as unknown as MivraStore;
  actions.length = 0;
  return database;
}

/** Ends what was started, and forgets everything. */
export async function closeAccount(): Promise<void> {
  await vi.runOnlyPendingTimersAsync();
  vi.useRealTimers();
  globalThis.inboxStore = undefined;
  getConversationController().reset();
  BlockedNumberController.reset();
  Storage.reset();
  database.end();
}

export const get = (id: string): ConversationModel => getConversationController().getOrThrow(id);
