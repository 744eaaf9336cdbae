/** What a user does not write, but what keeps both sides of a conversation in step. */
import { TTL_DEFAULT } from '../../../core/constants';
import { PubKey } from '../../../core/pubkey';
import { OstrelService } from '../../../core/schema';
import { groupContext } from './closed-group-message';
import { ContentMessage, DataMessage, type MessageParams, requireFilled } from './message';

const { DataExtractionNotification } = OstrelService;

type Content = OstrelService.Content.Properties;

abstract class ReceiptMessage extends ContentMessage {
  /** When the messages were sent that the receipt is for. */
  readonly timestamps: readonly number[];

  constructor(params: MessageParams & { readonly timestamps: readonly number[] }) {
    super(params);
    this.timestamps = params.timestamps;
  }

  protected abstract getReceiptType(): OstrelService.ReceiptMessage.Type;

  contentProto(): Content {
    return { receiptMessage: this.receiptProto() };
  }

  protected receiptProto(): OstrelService.ReceiptMessage.Properties {
    return { type: this.getReceiptType(), timestamp: [...this.timestamps] };
  }
}

export class ReadReceiptMessage extends ReceiptMessage {
  protected getReceiptType(): OstrelService.ReceiptMessage.Type {
    return OstrelService.ReceiptMessage.Type.READ;
  }
}

export class TypingMessage extends ContentMessage {
  readonly isTyping: boolean;
  readonly typingTimestamp: number | undefined;

  constructor(
    params: MessageParams & { readonly isTyping: boolean; readonly typingTimestamp?: number },
  ) {
    super(params);
    this.isTyping = params.isTyping;
    this.typingTimestamp = params.typingTimestamp;
  }

  override ttl(): number {
    return TTL_DEFAULT.TYPING_MESSAGE;
  }

  contentProto(): Content {
    return { typingMessage: this.typingProto() };
  }

  protected typingProto(): OstrelService.TypingMessage.Properties {
    const { STARTED, STOPPED } = OstrelService.TypingMessage.Action;
    return {
      timestamp: this.typingTimestamp || Date.now(),
      action: this.isTyping ? STARTED : STOPPED,
    };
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
    return { unsendMessage: this.unsendProto() };
  }

  protected unsendProto(): OstrelService.Unsend.Properties {
    return { timestamp: this.timestamp, author: this.author };
  }
}

export class MessageRequestResponse extends ContentMessage {
  readonly isApproved: boolean;

  constructor({ timestamp, isApproved }: MessageParams & { readonly isApproved: boolean }) {
    super({ timestamp });
    this.isApproved = isApproved;
  }

  contentProto(): Content {
    return { messageRequestResponse: this.messageRequestResponseProto() };
  }

  protected messageRequestResponseProto(): OstrelService.MessageRequestResponse.Properties {
    return { isApproved: this.isApproved };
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
    return { dataExtractionNotification: this.dataExtractionProto() };
  }

  protected dataExtractionProto(): OstrelService.DataExtractionNotification.Properties {
    return {
      type: DataExtractionNotification.Type.MEDIA_SAVED,
      timestamp: this.referencedAttachmentTimestamp,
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
    return { callMessage: this.dataCallProto() };
  }

  protected dataCallProto(): OstrelService.CallMessage.Properties {
    return {
      type: this.type,
      sdps: [...this.sdps],
      sdpMLineIndexes: [...this.sdpMLineIndexes],
      sdpMids: [...this.sdpMids],
      uuid: this.uuid,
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
