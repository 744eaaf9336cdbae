/** Writes down how a send went, on the stored message that it belongs to. Some sends belong to none. */
import { log } from '../../core/log';
import { isUsFromCache } from '../../core/own-identity';
import { OstrelService } from '../../core/schema';
import { storeOnceThereIsRoom } from '../conversations/full-disk';
import { getMessageById } from '../conversations/load-messages';
import type { MessageModel } from '../conversations/message';
import { OpenGroupVisibleMessage } from './messages/visible-message';
import { PnServer } from './push-server';
import type { RawMessage } from './raw-message';

export async function handleMessageSentSuccess(
  { device, encryption, identifier, plainTextBuffer }: RawMessage,
  effectiveTimestamp: number,
  wrappedEnvelope: Uint8Array,
): Promise<void> {
  const message = await getMessageById(identifier);
  const { dataMessage } = OstrelService.Content.decode(plainTextBuffer);
  if (!message || dataMessage?.reaction) {
    return;
  }
  const isToUs = isUsFromCache(device);
  if (!isToUs && (dataMessage?.body || dataMessage?.attachments.length)) {
    PnServer.notifyPnServer(wrappedEnvelope, device);
  }

  await storeOnceThereIsRoom(() => noteSent(message, device, effectiveTimestamp));
  refreshConversation(message);

  const isForGroup = encryption === OstrelService.Envelope.Type.CLOSED_GROUP_MESSAGE;
  if (dataMessage && !isToUs && !isForGroup) {
    await storeOnceThereIsRoom(() =>
      message.sendSyncMessage(dataMessage, effectiveTimestamp),
    ).catch(error => log.warn('Got an error while trying to sendSyncMessage():', error));
  }
}

function noteSent(message: MessageModel, device: string, sentAt: number): Promise<boolean> {
  const isToUs = isUsFromCache(device);
  return message.change(() => {
    const conversation = message.getConversation();
    if (conversation?.get('active_at') === message.get('sent_at')) {
      // It may have been written by a wrong clock. The chat would stand above all others until that time has come.
      conversation?.set({ active_at: sentAt });
    }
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
}

export async function handlePublicMessageSentSuccess(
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
    await storeOnceThereIsRoom(() => message.commit());
    refreshConversation(message);
  } catch (error) {
    log.error('Error setting public on message', error);
  }
}

export async function handleMessageSentFailure(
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
  await message.getConversation()?.updateLastMessage();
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
