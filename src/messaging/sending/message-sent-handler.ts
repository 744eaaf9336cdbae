/** Writes down how a send went, on the stored message that it belongs to. Some sends belong to none. */
import { log } from '../../core/log';
import { isUsFromCache } from '../../core/own-identity';
import { OstrelService } from '../../core/schema';
import type { ConversationModel } from '../conversations/conversation';
import { storeOnceThereIsRoom } from '../conversations/full-disk';
import { getMessageById } from '../conversations/load-messages';
import type { MessageModel } from '../conversations/message';
import { getConversationUnsafe } from '../conversations/registry';
import { OpenGroupVisibleMessage } from './messages/visible-message';
import { PnServer } from './push-server';
import type { RawMessage } from './raw-message';

async function handleMessageSentSuccess(
  { device, encryption, identifier, plainTextBuffer }: RawMessage,
  effectiveTimestamp: number,
  wrappedEnvelope: Uint8Array,
): Promise<void> {
  const message = await getMessageById(identifier);
  const { dataMessage } = OstrelService.Content.decode(plainTextBuffer);
  if (dataMessage?.reaction) {
    return;
  }
  if (dataMessage?.timestamp && dataMessage.timestamp !== effectiveTimestamp) {
    await correctTime(
      message?.getConversation() ?? getConversationUnsafe(device),
      message?.get('sent_at') ?? dataMessage.timestamp,
      effectiveTimestamp,
    );
  }
  if (!message) {
    return;
  }
  const isToUs = isUsFromCache(device);
  if (!isToUs && (dataMessage?.body || dataMessage?.attachments.length)) {
    PnServer.notifyPnServer(wrappedEnvelope, device);
  }

  await storeOnceThereIsRoom(() => noteSent(message, device, effectiveTimestamp));

  const isForGroup = encryption === OstrelService.Envelope.Type.CLOSED_GROUP_MESSAGE;
  if (dataMessage && !isToUs && !isForGroup) {
    await storeOnceThereIsRoom(() =>
      message.sendSyncMessage(dataMessage, effectiveTimestamp),
    ).catch(error => log.warn('Got an error while trying to sendSyncMessage():', error));
  }
}

/**
 * What was written by a wrong clock got another time as it was sent. So does what came of it in the conversation: it would stand
 * above all other chats until the old time has come, and no later change of its timer, its name or its members would count.
 */
async function correctTime(
  conversation: ConversationModel | undefined,
  writtenAt: number,
  sentAt: number,
): Promise<void> {
  if (!conversation) {
    return;
  }
  const correct = <Time extends number | undefined>(time: Time) =>
    time === writtenAt ? sentAt : time;
  const { attributes } = conversation;
  conversation.set({
    active_at: correct(attributes.active_at),
    expireTimerSetAt: correct(attributes.expireTimerSetAt),
    lastJoinedTimestamp: correct(attributes.lastJoinedTimestamp),
    renamedAt: correct(attributes.renamedAt),
    memberChanges:
      attributes.memberChanges &&
      Object.fromEntries(
        Object.entries(attributes.memberChanges).map(([id, time]) => [id, correct(time)]),
      ),
  });
  await storeOnceThereIsRoom(() => conversation.commit());
}

async function noteSent(message: MessageModel, device: string, sentAt: number): Promise<void> {
  const isToUs = isUsFromCache(device);
  await message.change(() => {
    message.set({
      sent_to: [...new Set([...(message.get('sent_to') ?? []), device])],
      sent: true,
      sent_at: sentAt,
    });
    if (isToUs && message.get('sentSync')) {
      message.set({ synced: true });
    }
    // The copy for our own devices comes later; the message does not stay longer for it.
    if (!isToUs || !message.get('expirationStartTimestamp')) {
      startCountdown(message);
    }
  });
  refreshConversation(message);
}

async function handlePublicMessageSentSuccess(
  { identifier }: Pick<OpenGroupVisibleMessage, 'identifier'>,
  { serverId, serverTimestamp }: { serverId: number; serverTimestamp: number | undefined },
): Promise<void> {
  try {
    const message = await getMessageById(identifier);
    if (!message) {
      throw new Error(
        'handlePublicMessageSentSuccess(): The message should be in memory for an openGroup message',
      );
    }
    message.set({
      serverTimestamp,
      serverId,
      isPublic: true,
      sent: true,
      sent_at: serverTimestamp,
      sync: true,
      synced: true,
      sentSync: true,
      errors: undefined,
    });
    await storeOnceThereIsRoom(async () => {
      await message.commit();
      refreshConversation(message);
    });
  } catch (error) {
    log.error('Error setting public on message', error);
  }
}

async function handleMessageSentFailure(
  sent: RawMessage | OpenGroupVisibleMessage,
  error: unknown,
): Promise<void> {
  const message = await getMessageById(sent.identifier);
  if (!message) {
    return;
  }
  const isForRoom = sent instanceof OpenGroupVisibleMessage;
  if (isForRoom && message.get('serverId')) {
    log.info('A message is in its room, though nobody answered');
    return;
  }
  if (!isForRoom && isUsFromCache(sent.device) && message.get('conversationId') !== sent.device) {
    // Only the copy for our own devices failed: the message itself is with its recipient.
    message.set({ sentSync: false });
    await message.commit();
    return;
  }
  if (!isForRoom) {
    startCountdown(message);
  }
  await message.saveErrors(error instanceof Error ? error : new Error(String(error)));
}

/** The database computes when it ends. */
function startCountdown(message: MessageModel): void {
  message.set({ expirationStartTimestamp: Date.now(), expires_at: undefined });
}

function refreshConversation(message: MessageModel): void {
  message
    .getConversation()
    ?.updateLastMessage()
    .catch(error => log.error("Could not refresh a conversation's last message:", error));
}

export const MessageSentHandler = {
  handleMessageSentSuccess,
  handlePublicMessageSentSuccess,
  handleMessageSentFailure,
};
