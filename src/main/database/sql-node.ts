/** Every database operation by name. A window's job reaches `pageOperations` and nothing else. */
import type { MainProcessOperations, PageOperations, SqlNode } from '../../data/operations';
import * as downloads from './attachment-downloads';
import { removeKnownAttachments } from './attachment-references';
import * as cache from './cache';
import * as groupKeys from './closed-group-keys';
import * as conversations from './conversations';
import { removeDB } from './database-file';
import * as deletions from './deletions';
import * as envelopes from './envelopes';
import * as hashes from './hashes';
import * as items from './items';
import * as pages from './message-pages';
import { searchMessages, searchMessagesInConversation } from './message-search';
import * as messages from './messages';
import * as nodes from './nodes';
import { isInitialized } from './open-instance';
import { getPasswordHash, removePasswordHash, savePasswordHash } from './password-hash';
import { getRecipientAddress, saveRecipientAddress } from './recipient-addresses';
import * as rooms from './rooms';
import { close, initializeSql, setSQLPassword } from './start';
import { fillWithTestData } from './test-data';
import { getNextDownloadOfEachConversation } from './waiting-downloads';
import { removeAll, removeAllWithOutRecipient } from './wipes';

export const pageOperations: PageOperations = {
  close,
  removeDB,
  getPasswordHash,

  saveMessage: messages.saveMessage,
  saveMessages: messages.saveMessages,
  changeMessages: messages.changeMessages,
  removeMessage: messages.removeMessage,
  discardMessages: deletions.discardMessages,
  discardMessagesOfConversation: deletions.discardMessagesOfConversation,
  getDiscardedMessages: deletions.getDiscardedMessages,
  getMessageById: messages.getMessageById,
  getMessageByServerId: messages.getMessageByServerId,
  getMessageBySenderAndSentAt: messages.getMessageBySenderAndSentAt,
  getMessageBySenderAndTimestamp: messages.getMessageBySenderAndTimestamp,
  getMessagesBySentAt: messages.getMessagesBySentAt,
  getOutgoingBySentAt: messages.getOutgoingBySentAt,
  getUnreadByConversation: messages.getUnreadByConversation,
  getUnreadCountByConversation: messages.getUnreadCountByConversation,
  getMessageCount: messages.getMessageCount,
  getMessageCountByType: messages.getMessageCountByType,
  hasConversationOutgoingMessage: messages.hasConversationOutgoingMessage,
  getExpiredMessages: messages.getExpiredMessages,
  getNextExpiringMessage: messages.getNextExpiringMessage,
  getOutgoingWithoutExpiresAt: messages.getOutgoingWithoutExpiresAt,
  restartCountdowns: messages.restartCountdowns,
  getUnsentMessages: messages.getUnsentMessages,
  getMessagesWithVisualMediaAttachments: messages.getMessagesWithVisualMediaAttachments,
  getMessagesWithFileAttachments: messages.getMessagesWithFileAttachments,
  getPubkeysInPublicConversation: messages.getPubkeysInPublicConversation,
  getMessageIdsFromServerIds: messages.getMessageIdsFromServerIds,
  forgetServerIds: messages.forgetServerIds,
  learnServerIds: messages.learnServerIds,
  filterAlreadyFetchedOpengroupMessage: messages.filterAlreadyFetchedOpengroupMessage,

  getMessagesByConversation: pages.getMessagesByConversation,
  getLastMessagesByConversation: pages.getLastMessagesByConversation,
  getCallMessagesByConversation: pages.getCallMessagesByConversation,
  getOldestMessageInConversation: pages.getOldestMessageInConversation,
  getFirstUnreadMessageIdInConversation: pages.getFirstUnreadMessageIdInConversation,
  getFirstUnreadMessageWithMention: pages.getFirstUnreadMessageWithMention,

  searchMessages,
  searchMessagesInConversation,

  saveConversation: conversations.saveConversation,
  updateConversation: conversations.updateConversation,
  updateConversationAddress: conversations.updateWalletAddressInConversation,
  updateWalletAddressInConversation: conversations.updateWalletAddressInConversation,
  removeConversation: deletions.removeConversation,
  removeAllConversations: conversations.removeAllConversations,
  getConversationById: conversations.getConversationById,
  getAllConversations: conversations.getAllConversations,
  getAllOpenGroupV1Conversations: conversations.getAllOpenGroupV1Conversations,
  getAllOpenGroupV2Conversations: conversations.getAllOpenGroupV2Conversations,
  getAllGroupsInvolvingId: conversations.getAllGroupsInvolvingId,
  searchConversations: conversations.searchConversations,

  createOrUpdateItem: items.createOrUpdateItem,
  getItemById: items.getItemById,
  getAllItems: items.getAllItems,
  removeItemById: items.removeItemById,

  addClosedGroupEncryptionKeyPair: groupKeys.addClosedGroupEncryptionKeyPair,
  getAllEncryptionKeyPairsForGroup: groupKeys.getAllEncryptionKeyPairsForGroup,
  getLatestClosedGroupEncryptionKeyPair: groupKeys.getLatestClosedGroupEncryptionKeyPair,
  removeAllClosedGroupEncryptionKeyPairs: groupKeys.removeAllClosedGroupEncryptionKeyPairs,

  saveV2OpenGroupRoom: rooms.saveV2OpenGroupRoom,
  changeV2OpenGroupRooms: rooms.changeV2OpenGroupRooms,
  getV2OpenGroupRoom: rooms.getV2OpenGroupRoom,
  getV2OpenGroupRoomByRoomId: rooms.getV2OpenGroupRoomByRoomId,
  getAllV2OpenGroupRooms: rooms.getAllV2OpenGroupRooms,
  removeV2OpenGroupRoom: rooms.removeV2OpenGroupRoom,

  getGuardNodes: nodes.getGuardNodes,
  updateGuardNodes: nodes.updateGuardNodes,
  getSwarmNodesForPubkey: nodes.getSwarmNodesForPubkey,
  updateSwarmNodesForPubkey: nodes.updateSwarmNodesForPubkey,

  updateLastHash: hashes.updateLastHash,
  getLastHashBySnode: hashes.getLastHashBySnode,
  cleanLastHashes: hashes.cleanLastHashes,
  saveSeenMessageHashes: hashes.saveSeenMessageHashes,
  getSeenMessagesByHashList: hashes.getSeenMessagesByHashList,
  cleanSeenMessages: hashes.cleanSeenMessages,

  saveUnprocessed: envelopes.saveUnprocessed,
  saveNewUnprocessed: envelopes.saveNewUnprocessed,
  saveReceivedMessages: envelopes.saveReceivedMessages,
  raiseUnprocessedAttempts: envelopes.raiseUnprocessedAttempts,
  updateUnprocessedAttempts: envelopes.updateUnprocessedAttempts,
  updateUnprocessedWithData: envelopes.updateUnprocessedWithData,
  getUnprocessedById: envelopes.getUnprocessedById,
  getUnprocessedCount: envelopes.getUnprocessedCount,
  getAllUnprocessed: envelopes.getAllUnprocessed,
  removeUnprocessed: envelopes.removeUnprocessed,
  removeOneToOneLeftOver: envelopes.removeOneToOneLeftOver,
  trimUnprocessed: envelopes.trimUnprocessed,
  removeAllUnprocessed: envelopes.removeAllUnprocessed,

  getNextAttachmentDownloadJobs: downloads.getNextAttachmentDownloadJobs,
  getNextDownloadOfEachConversation,
  saveAttachmentDownloadJob: downloads.saveAttachmentDownloadJob,
  saveAttachmentDownloadJobs: downloads.saveAttachmentDownloadJobs,
  setAttachmentDownloadJobPending: downloads.setAttachmentDownloadJobPending,
  resetAttachmentDownloadPending: downloads.resetAttachmentDownloadPending,
  removeAttachmentDownloadJob: downloads.removeAttachmentDownloadJob,
  removeAllAttachmentDownloadJobs: downloads.removeAllAttachmentDownloadJobs,

  updateLRUCache: cache.updateLRUCache,
  getLRUCache: cache.getLRUCache,

  saveRecipientAddress,
  getRecipientAddress,

  removeAll,
  removeAllWithOutRecipient,
  fillWithTestData,
};

const mainProcessOperations: MainProcessOperations = {
  initializeSql,
  isInitialized,
  setSQLPassword,
  savePasswordHash,
  removePasswordHash,
  getConversationCount: conversations.getConversationCount,
  getIdentityKeyById: groupKeys.getIdentityKeyById,
  saveSeenMessageHash: hashes.saveSeenMessageHash,
  removeKnownAttachments,
};

export const sqlNode: SqlNode = { ...pageOperations, ...mainProcessOperations };
