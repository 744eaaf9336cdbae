/** What a user writes: the chat message, and its form for rooms. */
import type { OstrelService } from '../../../core/schema';
import { DataMessage, type MessageParams } from './message';

type AttachmentPointer = OstrelService.AttachmentPointer.Properties;
type Schema = OstrelService.DataMessage.Properties;

/** Our profile as messages carry it. */
export interface OutgoingProfile {
  readonly displayName?: string;
  /** The URL of our avatar. */
  readonly avatarPointer?: string;
  readonly profileKey?: Uint8Array | null;
}

export interface OutgoingQuote {
  /** When the quoted message was sent; stored quotes have it as text. */
  readonly id: number | string;
  readonly author: string;
  readonly text?: string | null;
  readonly attachments?: readonly {
    readonly contentType?: string;
    readonly fileName?: string | null;
    /** One that was not uploaded has no id, and stays here. */
    readonly thumbnail?: Partial<AttachmentPointer> | null;
  }[];
}

export interface OutgoingPreview {
  readonly url?: string;
  readonly title?: string;
  readonly image?: AttachmentPointer | null;
}

export interface VisibleMessageParams extends MessageParams {
  readonly body?: string;
  /** As the upload gave them. */
  readonly attachments?: readonly AttachmentPointer[];
  readonly quote?: OutgoingQuote;
  /** Seconds. */
  readonly expireTimer?: number;
  readonly zefuProfile?: OutgoingProfile;
  readonly preview?: readonly OutgoingPreview[];
  /** In a copy for our own devices: the conversation that the message belongs to. */
  readonly syncTarget?: string;
  readonly reaction?: OstrelService.DataMessage.Reaction.Properties;
  readonly sharedContact?: OstrelService.DataMessage.SharedContact;
  readonly openGroupInvitation?: OstrelService.DataMessage.OpenGroupInvitation;
  readonly payment?: OstrelService.DataMessage.Payment;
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
      payment,
      sharedContact,
      timestamp: this.timestamp,
    };
  }

  isEqual(other: VisibleMessage): boolean {
    return this.identifier === other.identifier && this.timestamp === other.timestamp;
  }
}

/** The class itself is the mark of a message for a room: it is posted to the room's server. */
export class OpenGroupVisibleMessage extends VisibleMessage {}

function quoteProto({ id, author, text, attachments }: OutgoingQuote): Schema['quote'] {
  return {
    id: Number(id),
    author,
    text: text ?? undefined,
    attachments: attachments?.map(({ contentType, fileName, thumbnail }) => ({
      contentType: contentType || undefined,
      fileName: fileName || undefined,
      thumbnail: thumbnail?.id ? { ...thumbnail, id: thumbnail.id } : undefined,
    })),
  };
}

function previewProto({ url, title, image }: OutgoingPreview) {
  // The schema requires a URL.
  return { url: url ?? '', title: title || undefined, image: image ?? undefined };
}
