/** A contact, a secret group or a room of a social-group server: what is known of it, and what can be done in it. */
import type {
  ConversationAttributes,
  ConversationProfile,
  StoredConversation,
} from '../../data/conversation-record';
import type { QuoteRecord } from '../../data/message-record';
import type { MessageModel, NewMessage } from './message';
import type { OutgoingMessageParams } from './outgoing-params';
import { RecordModel } from './record-model';
import type { Reaction } from './surroundings';

/** A message of the conversation before it is one: the conversation adds what it knows itself. */
export type MessageDraft = Partial<Omit<NewMessage, 'conversationId'>>;

export class ConversationModel extends RecordModel<ConversationAttributes> {
  /** Completes once a new conversation is stored. */
  initialPromise: Promise<unknown> = Promise.resolve();

  constructor(record: StoredConversation) {
    super(fillConvoAttributesWithDefaults(record));
  }

  isPrivate(): boolean {
    return this.get('type') === 'private';
  }
  /** Secret groups and rooms. */
  isGroup(): boolean {
    return this.get('type') === 'group';
  }
  /** A room. */
  isPublic(): boolean {
    throw new Error('not built yet');
  }
  /** A room whose id names its server. */
  isOpenGroupV2(): boolean {
    throw new Error('not built yet');
  }
  isClosedGroup(): boolean {
    throw new Error('not built yet');
  }
  isMediumGroup(): boolean {
    throw new Error('not built yet');
  }
  isMe(): boolean {
    throw new Error('not built yet');
  }
  isActive(): boolean {
    throw new Error('not built yet');
  }
  isBlocked(): boolean {
    throw new Error('not built yet');
  }
  isPinned(): boolean {
    throw new Error('not built yet');
  }
  isApproved(): boolean {
    throw new Error('not built yet');
  }
  didApproveMe(): boolean {
    throw new Error('not built yet');
  }
  vynHolder(): boolean {
    throw new Error('not built yet');
  }
  isWalletAddress(): string | null {
    return this.get('walletAddress');
  }
  hasReactions(): boolean {
    throw new Error('not built yet');
  }
  isAdmin(_pubKey: string | undefined): boolean {
    throw new Error('not built yet');
  }
  isIncomingRequest(): boolean {
    throw new Error('not built yet');
  }
  isOutgoingRequest(): boolean {
    throw new Error('not built yet');
  }

  idForLogging(): string {
    throw new Error('not built yet');
  }
  getGroupAdmins(): string[] {
    throw new Error('not built yet');
  }
  getName(): string | undefined {
    throw new Error('not built yet');
  }
  getProfileName(): string | null | undefined {
    throw new Error('not built yet');
  }
  getNumber(): string {
    throw new Error('not built yet');
  }
  getNickname(): string | undefined {
    return this.get('nickname');
  }
  getMivraProfile(): ConversationProfile | undefined {
    return this.get('profile');
  }
  getTitle(): string {
    throw new Error('not built yet');
  }
  getContactProfileNameOrShortenedPubKey(): string {
    throw new Error('not built yet');
  }
  getContactProfileNameOrFullPubKey(): string {
    throw new Error('not built yet');
  }
  getAvatarPath(): string | null {
    throw new Error('not built yet');
  }
  toOpenGroupV2(): { serverUrl: string; roomId: string } {
    throw new Error('not built yet');
  }
  async getUnread(): Promise<MessageModel[]> {
    throw new Error('not built yet');
  }
  async getUnreadCount(): Promise<number> {
    throw new Error('not built yet');
  }

  async setProfileName(_name: string | null | undefined): Promise<void> {
    throw new Error('not built yet');
  }
  async updateProfileName(): Promise<void> {
    throw new Error('not built yet');
  }
  async setNickname(_nickname: string | undefined): Promise<void> {
    throw new Error('not built yet');
  }
  async setMivraProfile(_newProfile: ConversationProfile): Promise<void> {
    throw new Error('not built yet');
  }
  async setProfileAvatar(
    _avatar: ConversationAttributes['avatar'],
    _avatarHash?: string,
  ): Promise<void> {
    throw new Error('not built yet');
  }
  async setProfileKey(_profileKey: Uint8Array | undefined, _autoCommit = true): Promise<void> {
    throw new Error('not built yet');
  }
  async setIsApproved(_value: boolean, _shouldCommit = true): Promise<void> {
    throw new Error('not built yet');
  }
  async setDidApproveMe(_value: boolean, _shouldCommit = true): Promise<void> {
    throw new Error('not built yet');
  }
  async setIsPinned(_value: boolean): Promise<void> {
    throw new Error('not built yet');
  }
  async setwalletAddress(_value: string | null, _shouldCommit = true): Promise<void> {
    throw new Error('not built yet');
  }
  async setIsVynHolder(_value: boolean, _shouldCommit = true): Promise<void> {
    throw new Error('not built yet');
  }
  async updateGroupAdmins(_groupAdmins: string[]): Promise<void> {
    throw new Error('not built yet');
  }

  async commit(): Promise<void> {
    throw new Error('not built yet');
  }
  /** Shows the conversation anew without storing it. */
  triggerUIRefresh(): void {
    throw new Error('not built yet');
  }
  /** Reads the newest message again, once a second at most. */
  async updateLastMessage(): Promise<void> {
    throw new Error('not built yet');
  }
  async removeMessage(_messageId: string): Promise<void> {
    throw new Error('not built yet');
  }

  /** Jobs of one conversation run one after another. */
  async queueJob<T>(_job: () => Promise<T>): Promise<T> {
    throw new Error('not built yet');
  }
  async sendMessage(_params: OutgoingMessageParams): Promise<void> {
    throw new Error('not built yet');
  }
  async sendReaction(_sourceId: string, _reaction: Reaction): Promise<void> {
    throw new Error('not built yet');
  }
  async makeQuote(_quotedMessage: MessageModel): Promise<QuoteRecord | null> {
    throw new Error('not built yet');
  }
  async sendMessageRequestResponse(_isApproved: boolean): Promise<void> {
    throw new Error('not built yet');
  }
  async addOutgoingApprovalMessage(_timestamp: number): Promise<void> {
    throw new Error('not built yet');
  }
  async addIncomingApprovalMessage(_timestamp: number, _source: string): Promise<void> {
    throw new Error('not built yet');
  }
  /** A change without a time of receipt is our own, and is sent. */
  async updateExpireTimer(
    _providedExpireTimer: number | null | undefined,
    _providedSource?: string,
    _receivedAt?: number,
    _options: { readonly fromSync?: boolean } = {},
    _shouldCommit = true,
  ): Promise<void> {
    throw new Error('not built yet');
  }
  async addSingleOutgoingMessage(_draft: MessageDraft): Promise<MessageModel> {
    throw new Error('not built yet');
  }
  async addSingleIncomingMessage(_draft: MessageDraft): Promise<MessageModel> {
    throw new Error('not built yet');
  }
  /** For secret groups. */
  async leaveClosedGroup(): Promise<void> {
    throw new Error('not built yet');
  }

  /** Marks everything read that was received up to the date, soon. */
  markRead(_newestUnreadDate: number): void {
    throw new Error('not built yet');
  }
  async markReadBouncy(
    _newestUnreadDate: number,
    _options: { readonly sendReadReceipts?: boolean; readonly readAt?: number } = {},
  ): Promise<void> {
    throw new Error('not built yet');
  }
  /** The contact began or stopped to type. */
  notifyTypingNoCommit(_typing: { readonly isTyping: boolean; readonly sender: string }): void {
    throw new Error('not built yet');
  }
  /** One notification for a burst of messages. */
  throttledNotify(_message: MessageModel): void {
    throw new Error('not built yet');
  }
  async notifyIncomingCall(): Promise<void> {
    throw new Error('not built yet');
  }
}

export function fillConvoAttributesWithDefaults(
  record: StoredConversation,
): ConversationAttributes {
  return {
    active_at: 0,
    members: [],
    zombies: [],
    groupAdmins: [],
    left: false,
    isKickedFromGroup: false,
    is_medium_group: false,
    lastJoinedTimestamp: 0,
    subscriberCount: 0,
    unreadCount: 0,
    mentionedUs: false,
    lastMessage: null,
    lastMessageStatus: null,
    expireTimer: 0,
    triggerNotificationsFor: 'all',
    isTrustedForAttachmentDownload: false,
    isPinned: false,
    isApproved: false,
    didApproveMe: false,
    isMe: false,
    walletAddress: null,
    isVynHolder: false,
    ...record,
  };
}
