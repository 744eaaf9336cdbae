/** What screens know of a message: plain copies that its model builds anew at each change. Times are in milliseconds. */
import type { LastMessageStatus } from '../data/conversation-record';
import type {
  AttachmentImage,
  AttachmentRecord,
  CallNotificationType,
  LinkPreviewRecord,
  MessageDirection,
  MessageErrorRecord,
  QuotedAttachmentRecord,
  ReactionSummary,
} from '../data/message-record';

export type MessagePropStatus = LastMessageStatus;

export interface MessageModelProps extends Partial<SpecialProps> {
  readonly propsForMessage: PropsForMessage;
}

/** A notice has one of these records, and so has a card. Without any, a message is text and files. */
export interface SpecialProps {
  readonly propsForDataExtractionNotification: PropsForDataExtractionNotification;
  readonly propsForMessageRequestResponse: PropsForMessageRequestResponse;
  readonly propsForGroupInvitation: PropsForGroupInvitation;
  readonly propsForPayment: PropsForPayment;
  readonly propsForSharedContact: PropsForSharedContact;
  readonly propsForGroupUpdateMessage: PropsForGroupUpdateMessage;
  readonly propsForTimerNotification: PropsForTimerNotification;
  readonly propsForCallNotification: PropsForCallNotification;
}

/** The optional fields are absent where they would be false, 0 or empty. */
export interface PropsForMessage {
  readonly id: string;
  readonly direction: MessageDirection;
  /** When it was sent; 0 when nobody knows. */
  readonly timestamp: number;
  readonly sender: string;
  readonly convoId: string;
  readonly text?: string;
  readonly isDeleted?: boolean;
  readonly receivedAt?: number;
  /** The room server's time. */
  readonly serverTimestamp?: number;
  readonly expirationLength?: number;
  readonly expirationTimestamp?: number;
  readonly isTrustedForAttachmentDownload?: boolean;
  readonly isUnread?: boolean;
  readonly isExpired?: boolean;
  readonly previews?: PropsForPreview[];
  /** By emoji. */
  readonly reacts?: Readonly<Record<string, ReactionSummary>>;
  readonly quote?: PropsForQuote;
  readonly status?: MessagePropStatus;
  readonly attachments?: PropsForAttachment[];
}

export interface PropsForAttachment {
  readonly id?: string;
  readonly contentType?: string;
  readonly caption?: string;
  /** Bytes; 0 when nobody knows. */
  readonly size: number;
  /** The size as people read it. */
  readonly fileSize: string | null;
  readonly width: number;
  readonly height: number;
  /** Relative to the attachments folder. */
  readonly path?: string;
  /** Where the encrypted file lies; empty until it is there. */
  readonly url: string;
  readonly fileName?: string | null;
  readonly isVoiceMessage: boolean;
  readonly pending: boolean;
  /** The download failed for good. */
  readonly error: boolean;
  readonly screenshot: (AttachmentImage & { readonly url?: string }) | null;
  readonly thumbnail: (AttachmentRecord & { readonly url?: string }) | null;
  /** A GIF that shows as it is, unasked. */
  readonly mayMove?: boolean;
}

export interface PropsForPreview extends Omit<LinkPreviewRecord, 'image'> {
  /** The host name of `url`. */
  readonly domain: string | null;
  readonly image: PropsForAttachment | null;
}

export interface PropsForQuote {
  readonly sender: string;
  /** When the quoted message was sent, as decimal text. */
  readonly messageId: string;
  readonly authorName: string;
  readonly referencedMessageNotFound?: boolean;
  readonly text?: string;
  readonly attachment?: PropsForQuotedAttachment;
  readonly isSharedContact?: boolean;
  readonly isFromMe?: boolean;
}

export interface PropsForQuotedAttachment extends QuotedAttachmentRecord {
  readonly isVoiceMessage: boolean;
}

/** What every notice has. */
interface NoticeProps {
  readonly messageId: string;
  readonly receivedAt?: number;
  readonly isUnread: boolean;
}

/** How a contact is shown. */
export interface FormattedContact {
  readonly pubkey: string;
  readonly avatarPath: string | null;
  readonly name: string | null;
  readonly profileName: string | null;
  readonly title: string | null;
  readonly isMe: boolean;
}

export interface PropsForTimerNotification extends FormattedContact, NoticeProps {
  /** The timer as people read it. */
  readonly timespan: string;
  readonly disabled: boolean;
  readonly type: 'fromSync' | 'fromMe' | 'fromOther';
}

export interface PropsForPayment extends NoticeProps {
  readonly amount: string;
  readonly txnId?: string;
  readonly direction: MessageDirection;
  readonly acceptUrl: '';
}

export interface PropsForSharedContact extends NoticeProps {
  /** The JSON text of a list of account ids. */
  readonly address: string;
  /** The JSON text of the list of their names. */
  readonly name: string;
  readonly direction: MessageDirection;
}

export interface PropsForGroupInvitation extends NoticeProps {
  readonly serverName: string;
  /** The server alone; empty when the invitation makes no sense. */
  readonly url: string;
  /** The complete address of the room. */
  readonly acceptUrl: string;
  readonly direction: MessageDirection;
}

export interface PropsForDataExtractionNotification extends NoticeProps {
  /** 1 for a screenshot, 2 for saved media. */
  readonly type: number;
  readonly referencedAttachmentTimestamp: number;
  readonly source: string;
  readonly name: string;
}

export interface PropsForMessageRequestResponse extends NoticeProps {
  readonly isApproved: boolean | 0 | 1;
  readonly name?: string;
  readonly conversationId: string;
  readonly source?: string;
}

export interface PropsForGroupUpdateMessage extends NoticeProps {
  readonly change: GroupUpdateChange;
}

export type GroupUpdateChange =
  | { readonly type: 'add'; readonly added: string[] }
  | { readonly type: 'kicked'; readonly kicked: string[] }
  | { readonly type: 'left'; readonly left: string[] }
  | { readonly type: 'name'; readonly newName: string }
  | { readonly type: 'general' };

export interface PropsForCallNotification extends NoticeProps {
  readonly notificationType: CallNotificationType;
}

/** What the details of a message show. */
export interface PropsForMessageDetail {
  readonly sentAt: number;
  readonly receivedAt: number;
  readonly convoId: string;
  readonly messageId: string;
  /** Those that concern no single contact. */
  readonly errors: MessageErrorRecord[];
  readonly direction?: MessageDirection;
  readonly contacts: MessageDetailContact[];
}

export interface MessageDetailContact extends FormattedContact {
  readonly status?: MessagePropStatus;
  readonly errors?: MessageErrorRecord[];
}
