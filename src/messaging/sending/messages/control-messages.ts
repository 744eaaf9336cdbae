/** What a user does not write, but what keeps both sides of a conversation in step. */
import { TTL_DEFAULT } from '../../../core/constants';
import { PubKey } from '../../../core/pubkey';
import { OstrelService } from '../../../core/schema';
import { groupContext } from './closed-group-message';
import { ContentMessage, DataMessage, type MessageParams, requireFilled } from './message';

type Content = OstrelService.Content.Properties;

export class ReadReceiptMessage extends ContentMessage {
  /** When the messages were sent that were read. */
  readonly timestamps: readonly number[];

  constructor(params: MessageParams & { readonly timestamps: readonly number[] }) {
    super(params);
    this.timestamps = params.timestamps;
  }

  contentProto(): Content {
    const type = OstrelService.ReceiptMessage.Type.READ;
    return { receiptMessage: { type, timestamp: [...this.timestamps] } };
  }
}

export class TypingMessage extends ContentMessage {
  readonly isTyping: boolean;

  constructor(params: MessageParams & { readonly isTyping: boolean }) {
    super(params);
    this.isTyping = params.isTyping;
  }

  override ttl(): number {
    return TTL_DEFAULT.TYPING_MESSAGE;
  }

  contentProto(): Content {
    const { STARTED, STOPPED } = OstrelService.TypingMessage.Action;
    const action = this.isTyping ? STARTED : STOPPED;
    return { typingMessage: { timestamp: this.timestamp, action } };
  }
}

/** Asks to delete a message everywhere. Author and timestamp are those of that message. */
export class UnsendMessage extends ContentMessage {
  readonly author: string;

  constructor({ timestamp, author }: MessageParams & { readonly author: string }) {
    super({ timestamp });
    this.author = author;
  }

  contentProto(): Content {
    return { unsendMessage: { timestamp: this.timestamp, author: this.author } };
  }
}

export class MessageRequestResponse extends ContentMessage {
  readonly isApproved: boolean;

  constructor({ timestamp, isApproved }: MessageParams & { readonly isApproved: boolean }) {
    super({ timestamp });
    this.isApproved = isApproved;
  }

  contentProto(): Content {
    return { messageRequestResponse: { isApproved: this.isApproved } };
  }
}

/** Tells the sender of an attachment that it was saved. */
export class DataExtractionNotificationMessage extends ContentMessage {
  readonly referencedAttachmentTimestamp: number;

  constructor(params: MessageParams & { readonly referencedAttachmentTimestamp: number }) {
    super(params);
    if (!params.referencedAttachmentTimestamp) {
      throw new Error('referencedAttachmentTimestamp must be set');
    }
    this.referencedAttachmentTimestamp = params.referencedAttachmentTimestamp;
  }

  contentProto(): Content {
    const type = OstrelService.DataExtractionNotification.Type.MEDIA_SAVED;
    return {
      dataExtractionNotification: { type, timestamp: this.referencedAttachmentTimestamp },
    };
  }
}

export interface CallMessageParams extends MessageParams {
  readonly type: OstrelService.CallMessage.Type;
  readonly sdps?: readonly string[];
  readonly sdpMLineIndexes?: readonly number[];
  readonly sdpMids?: readonly string[];
  /** The call's id, the same for the whole call. */
  readonly uuid: string;
}

export class CallMessage extends ContentMessage {
  readonly type;
  readonly sdps;
  readonly sdpMLineIndexes;
  readonly sdpMids;
  readonly uuid;

  constructor(params: CallMessageParams) {
    super(params);
    const { type, sdps = [], sdpMLineIndexes = [], sdpMids = [], uuid } = params;
    const { END_CALL, PRE_OFFER } = OstrelService.CallMessage.Type;
    if (type !== END_CALL && type !== PRE_OFFER) {
      requireFilled(sdps, 'sdps must be set unless this is a END_CALL type message');
    }
    requireFilled(uuid, 'uuid must cannot be empty');
    this.type = type;
    this.sdps = sdps;
    this.sdpMLineIndexes = sdpMLineIndexes;
    this.sdpMids = sdpMids;
    this.uuid = uuid;
  }

  override ttl(): number {
    return TTL_DEFAULT.CALL_MESSAGE;
  }

  contentProto(): Content {
    return {
      callMessage: {
        type: this.type,
        sdps: [...this.sdps],
        sdpMLineIndexes: [...this.sdpMLineIndexes],
        sdpMids: [...this.sdpMids],
        uuid: this.uuid,
      },
    };
  }
}

export class ExpirationTimerUpdateMessage extends DataMessage {
  /** Seconds; nothing turns the timer off. */
  readonly expireTimer: number | null | undefined;
  readonly groupId: PubKey | undefined;
  readonly syncTarget: string | undefined;

  constructor(
    params: MessageParams & {
      readonly expireTimer?: number | null;
      readonly groupId?: string | PubKey;
      readonly syncTarget?: string | PubKey;
    },
  ) {
    super(params);
    const { expireTimer, groupId, syncTarget } = params;
    this.expireTimer = expireTimer;
    this.groupId = groupId === undefined ? undefined : PubKey.cast(groupId);
    this.syncTarget = syncTarget === undefined ? undefined : PubKey.cast(syncTarget).key;
  }

  dataProto(): OstrelService.DataMessage.Properties {
    return {
      flags: OstrelService.DataMessage.Flags.EXPIRATION_TIMER_UPDATE,
      group: this.groupId && groupContext(this.groupId),
      syncTarget: this.syncTarget,
      expireTimer: this.expireTimer || undefined,
      // However long it waits, it stands before the texts that were written after it.
      timestamp: this.timestamp,
    };
  }
}
