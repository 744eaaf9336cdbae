/** A stored message: what is known of it, and what can be done with it. */
import { getOurPubKeyStrFromCache } from '../../core/own-identity';
import type { OstrelService } from '../../core/schema';
import type { LastMessageStatus } from '../../data/conversation-record';
import type { MessageAttributes } from '../../data/message-record';
import type { ConversationModel } from './conversation';
import { RecordModel } from './record-model';
import { getConversation, getConversationUnsafe } from './registry';
import type { UploadedData } from './surroundings';

/** Without an id the message gets a new one. */
export type NewMessage = Omit<MessageAttributes, 'id'> & { readonly id?: string };

export class MessageModel extends RecordModel<MessageAttributes> {
  constructor(record: NewMessage) {
    super(fillMessageAttributesWithDefaults(record));
    if (!this.attributes.conversationId) {
      throw new Error('A message always needs to have an conversationId.');
    }
  }

  idForLogging(): string {
    return `${this.get('source')} ${this.get('sent_at')}`;
  }

  isIncoming(): boolean {
    return this.get('type') === 'incoming';
  }

  isOutgoing(): boolean {
    return this.get('type') === 'outgoing';
  }

  isUnread(): boolean {
    return Boolean(this.get('unread'));
  }

  isExpirationTimerUpdate(): boolean {
    throw new Error('not built yet');
  }

  isPayment(): boolean {
    return Boolean(this.get('payment'));
  }

  isSharedContact(): boolean {
    return Boolean(this.get('sharedContact'));
  }

  isGroupInvitation(): boolean {
    return Boolean(this.get('groupInvitation'));
  }

  isMessageRequestResponse(): boolean {
    return Boolean(this.get('messageRequestResponse'));
  }

  isDataExtractionNotification(): boolean {
    return Boolean(this.get('dataExtractionNotification'));
  }

  hasErrors(): boolean {
    return Boolean(this.get('errors')?.length);
  }

  getSource(): string | undefined {
    return this.isIncoming() ? this.get('source') : getOurPubKeyStrFromCache();
  }

  /** Nothing while the conversation is not loaded. */
  getConversation(): ConversationModel | undefined {
    return getConversationUnsafe(this.get('conversationId'));
  }

  findContact(id: string): ConversationModel | undefined {
    return getConversation(id);
  }

  getStatus(_id: string): 'read' | 'sent' | undefined {
    throw new Error('not built yet');
  }

  isExpiring(): boolean {
    throw new Error('not built yet');
  }

  msTilExpire(): number {
    throw new Error('not built yet');
  }

  isExpired(): boolean {
    return this.msTilExpire() <= 0;
  }

  isTrustedForAttachmentDownload(): boolean {
    throw new Error('not built yet');
  }

  getMessagePropStatus(): LastMessageStatus | undefined {
    throw new Error('not built yet');
  }

  /** The message in one line; may be empty. */
  getNotificationText(): string {
    throw new Error('not built yet');
  }

  getDescription(): string | undefined {
    throw new Error('not built yet');
  }

  /** Gives the id. */
  async commit(_triggerUIUpdate = true): Promise<string> {
    throw new Error('not built yet');
  }

  dispatchMessageUpdate(): void {
    throw new Error('not built yet');
  }

  async saveErrors(_errors: unknown): Promise<void> {
    throw new Error('not built yet');
  }

  async uploadData(): Promise<UploadedData> {
    throw new Error('not built yet');
  }

  async retrySend(): Promise<void> {
    throw new Error('not built yet');
  }

  /** Sends our other devices a copy, once, when the message has something to copy. */
  async sendSyncMessage(
    _dataMessage: OstrelService.DataMessage.Properties,
    _sentTimestamp: number,
  ): Promise<void> {
    throw new Error('not built yet');
  }

  async markAsDeleted(): Promise<void> {
    throw new Error('not built yet');
  }

  async markRead(_readAt: number): Promise<void> {
    throw new Error('not built yet');
  }

  markReadNoCommit(_readAt?: number): void {
    throw new Error('not built yet');
  }

  async updateMessageHash(_messageHash: string): Promise<void> {
    throw new Error('not built yet');
  }
}

export function fillMessageAttributesWithDefaults(record: NewMessage): MessageAttributes {
  return {
    ...record,
    id: record.id ?? crypto.randomUUID(),
    expireTimer: record.expireTimer ?? 0,
    unread: record.unread ?? 0,
  };
}
