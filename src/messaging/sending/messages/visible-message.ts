/** What a user writes: the chat message, and its form for rooms. */
import type { OwnProfile } from '../../../core/own-identity';
import type { OstrelService } from '../../../core/schema';
import type { MessageAttributes } from '../../../data/message-record';
import type { UploadedPreview, UploadedQuote, UploadPointer } from '../../attachments/upload';
import { DataMessage, type MessageParams } from './message';

type Schema = OstrelService.DataMessage.Properties;

export interface VisibleMessageParams extends MessageParams {
  readonly body?: string;
  /** As the upload gave them. */
  readonly attachments?: readonly UploadPointer[];
  readonly quote?: UploadedQuote;
  /** Seconds. */
  readonly expireTimer?: number;
  readonly zefuProfile?: Partial<OwnProfile>;
  readonly preview?: readonly UploadedPreview[];
  /** In a copy for our own devices: the conversation that the message belongs to. */
  readonly syncTarget?: string;
  readonly reaction?: OstrelService.DataMessage.Reaction.Properties;
  readonly sharedContact?: OstrelService.DataMessage.SharedContact;
  readonly openGroupInvitation?: OstrelService.DataMessage.OpenGroupInvitation;
  readonly payment?: MessageAttributes['payment'];
}

export class VisibleMessage extends DataMessage {
  readonly expireTimer;
  readonly attachments;
  readonly body;
  readonly quote;
  readonly profileKey;
  readonly displayName;
  readonly avatarPointer;
  readonly preview;
  readonly reaction;
  readonly syncTarget;
  readonly sharedContact;
  readonly openGroupInvitation;
  readonly payment;

  constructor(params: VisibleMessageParams) {
    super(params);
    const { displayName, avatarPointer, profileKey } = params.zefuProfile ?? {};
    this.expireTimer = params.expireTimer;
    this.attachments = params.attachments;
    this.body = params.body;
    this.quote = params.quote;
    this.profileKey = profileKey ? new Uint8Array(profileKey) : undefined;
    this.displayName = displayName;
    this.avatarPointer = avatarPointer;
    this.preview = params.preview;
    this.reaction = params.reaction;
    this.syncTarget = params.syncTarget;
    this.sharedContact = params.sharedContact;
    this.openGroupInvitation = params.openGroupInvitation;
    this.payment = params.payment;
  }

  isEqual(other: VisibleMessage): boolean {
    return this.identifier === other.identifier && this.timestamp === other.timestamp;
  }

  dataProto(): Schema {
    const { openGroupInvitation, payment, sharedContact } = this;
    return {
      body: this.body || undefined,
      attachments: [...(this.attachments ?? [])],
      expireTimer: this.expireTimer || undefined,
      syncTarget: this.syncTarget || undefined,
      profile:
        this.avatarPointer || this.displayName
          ? {
              profilePicture: this.avatarPointer || undefined,
              displayName: this.displayName || undefined,
            }
          : undefined,
      profileKey: this.profileKey?.length ? this.profileKey : undefined,
      quote: this.quote && quoteProto(this.quote),
      preview: this.preview?.map(previewProto),
      reaction: this.reaction,
      openGroupInvitation,
      payment: payment && { amount: payment.amount, txnId: payment.txnId ?? '' },
      sharedContact,
      timestamp: this.timestamp,
    };
  }
}

/** The class itself is the mark of a message for a room: it is posted to the room's server. */
export class OpenGroupVisibleMessage extends VisibleMessage {}

function quoteProto({ id, author, text, attachments }: UploadedQuote): Schema['quote'] {
  return {
    id: Number(id),
    author,
    text: text ?? undefined,
    attachments: attachments?.map(({ contentType, fileName, thumbnail }) => ({
      contentType: contentType || undefined,
      fileName: fileName || undefined,
      thumbnail: thumbnail ?? undefined,
    })),
  };
}

function previewProto({ url, title, image }: UploadedPreview) {
  // The schema requires a URL.
  return { url: url ?? '', title: title || undefined, image: image ?? undefined };
}
