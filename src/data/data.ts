/**
 * The one way for the main window's code to read and write the database. Most operations are the database's own, one job
 * each; some clean what they store.
 */
import { generateAttachmentKeyIfEmpty } from './attachment-key';
import { _shutdown, callChannel, channels } from './channel';
import { _cleanData } from './clean-data';
import * as conversations from './conversations';
import * as items from './items';
import * as messages from './messages';
import type { RoomOperations } from './operations';
import type { LastHashRecord, SeenMessageHashRecord, UnprocessedRecord } from './records';

/** Rooms have an interface of their own. `messaging/conversations` makes models of messages, and deletes with files. */
type AskedElsewhere =
  | keyof RoomOperations
  | 'saveMessage'
  | 'saveMessages'
  | 'changeMessages'
  | 'removeMessage'
  | 'discardMessages'
  | 'discardMessagesOfConversation'
  | 'getDiscardedMessages'
  | 'getMessageById'
  | 'getMessageByServerId'
  | 'getMessageBySenderAndSentAt'
  | 'getMessageBySenderAndTimestamp'
  | 'getMessagesBySentAt'
  | 'getOutgoingBySentAt'
  | 'getMessagesByConversation'
  | 'getLastMessagesByConversation'
  | 'getOldestMessageInConversation'
  | 'getUnreadByConversation'
  | 'getExpiredMessages'
  | 'getNextExpiringMessage'
  | 'getOutgoingWithoutExpiresAt'
  | 'getUnsentMessages'
  | 'forgetServerIds'
  | 'learnServerIds'
  | 'removeConversation';

const jobs: Omit<typeof channels, AskedElsewhere> = channels;

/** Lets the jobs under way end, then closes the database. */
export async function shutdown(): Promise<void> {
  await _shutdown();
  await channels.close();
}

async function saveSeenMessageHashes(hashes: SeenMessageHashRecord[]): Promise<void> {
  await channels.saveSeenMessageHashes(_cleanData(hashes));
}

async function updateLastHash(hash: LastHashRecord): Promise<void> {
  await channels.updateLastHash(_cleanData(hash));
}

async function saveUnprocessed(envelope: UnprocessedRecord): Promise<string> {
  return channels.saveUnprocessed(_cleanData(envelope));
}

async function setAttachmentDownloadJobPending(id: string, pending: boolean): Promise<void> {
  await channels.setAttachmentDownloadJobPending(id, pending ? 1 : 0);
}

/** Deletes the files that no message and no conversation refers to. */
async function cleanupOrphanedAttachments(): Promise<void> {
  await callChannel('deleteOrphanedAttachments');
}

/** Deletes what an account keeps outside the database. */
async function removeOtherData(): Promise<void> {
  await Promise.all([callChannel('eraseConfiguration'), callChannel('eraseAttachments')]);
}

export const Data = {
  ...jobs,
  ...items,
  ...conversations,
  ...messages,
  shutdown,
  saveSeenMessageHashes,
  updateLastHash,
  saveUnprocessed,
  setAttachmentDownloadJobPending,
  setLRUCache: channels.updateLRUCache,
  generateAttachmentKeyIfEmpty,
  cleanupOrphanedAttachments,
  removeOtherData,
};
