/** What conversations and messages ask to be sent, each as its message on its way. */
import { PubKey } from '../../core/pubkey';
import { getOpenGroupV2FromConversationId } from '../../core/room-id';
import type {
  ChatMessage,
  ConversationsSurroundings,
  Destination,
} from '../conversations/surroundings';
import { getMessageQueue } from './message-queue';
import { ClosedGroupVisibleMessage } from './messages/closed-group-message';
import {
  ExpirationTimerUpdateMessage,
  MessageRequestResponse,
  ReadReceiptMessage,
  TypingMessage,
} from './messages/control-messages';
import { OpenGroupVisibleMessage, VisibleMessage } from './messages/visible-message';
import { buildSyncMessage } from './sync-copy';

type Sends = Pick<
  ConversationsSurroundings,
  | 'sendChatMessage'
  | 'sendExpirationTimerUpdate'
  | 'sendReadReceipt'
  | 'sendTypingMessage'
  | 'sendMessageRequestResponse'
  | 'sendSyncCopy'
  | 'forgetDeletedSends'
>;

export const sendsOfConversations: Sends = {
  sendChatMessage,

  async sendExpirationTimerUpdate(update, { to, conversationId }) {
    switch (to) {
      case 'contact':
        return getMessageQueue().sendToPubKey(
          new PubKey(conversationId),
          new ExpirationTimerUpdateMessage(update),
        );
      case 'group':
        return getMessageQueue().sendToGroup(
          new ExpirationTimerUpdateMessage({ ...update, groupId: conversationId }),
        );
      case 'ourDevices':
        return getMessageQueue().sendSyncMessage(
          new ExpirationTimerUpdateMessage({ ...update, syncTarget: conversationId }),
        );
      case 'room':
        throw new Error('Messages in rooms do not disappear');
    }
  },

  sendReadReceipt: (contactId, timestamps) =>
    getMessageQueue().sendToPubKey(
      new PubKey(contactId),
      new ReadReceiptMessage({ timestamp: Date.now(), timestamps }),
    ),

  /** Past the queue, where a text would wait behind it. Late it would say nothing. */
  async sendTypingMessage(contactId, isTyping) {
    const timestamp = Date.now();
    await getMessageQueue().sendToPubKeyNonDurably(
      new PubKey(contactId),
      new TypingMessage({ timestamp, isTyping, typingTimestamp: timestamp }),
    );
  },

  sendMessageRequestResponse: (contactId, isApproved) =>
    getMessageQueue().sendToPubKey(
      new PubKey(contactId),
      new MessageRequestResponse({ timestamp: Date.now(), isApproved }),
    ),

  sendSyncCopy: async (...original) =>
    getMessageQueue().sendSyncMessage(buildSyncMessage(...original)),

  forgetDeletedSends: () => getMessageQueue().forgetDeleted(),
};

async function sendChatMessage(message: ChatMessage, { to, conversationId }: Destination) {
  switch (to) {
    case 'contact':
      return getMessageQueue().sendToPubKey(
        new PubKey(conversationId),
        new VisibleMessage(message),
      );
    case 'group': {
      const chatMessage = new VisibleMessage(message);
      return getMessageQueue().sendToGroup(
        new ClosedGroupVisibleMessage({ chatMessage, groupId: conversationId }),
      );
    }
    case 'room':
      return getMessageQueue().sendToOpenGroupV2(
        new OpenGroupVisibleMessage(message),
        getOpenGroupV2FromConversationId(conversationId),
      );
    case 'ourDevices':
      return getMessageQueue().sendSyncMessage(
        new VisibleMessage({ ...message, syncTarget: conversationId }),
      );
  }
}
