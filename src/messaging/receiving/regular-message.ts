/** A received data message, with its parts in the form in which they are stored. */
import { fromUInt8ArrayToBase64 } from '../../core/encoding';
import type { OstrelService } from '../../core/schema';
import { removeDirectionOverrides } from '../../core/text-direction';
import type {
  AttachmentRecord,
  LinkPreviewRecord,
  MessageAttributes,
  QuoteRecord,
} from '../../data/message-record';
import type { ConversationModel } from '../conversations/conversation';
import type { MessageModel } from '../conversations/message';
import type { ReceivedEnvelope } from './envelope';

/** A message on its way into a conversation. */
export interface ReceivedMessage {
  /** Knows sender and time; the rest is filled in from the message. */
  readonly model: MessageModel;
  readonly message: RegularMessage;
  /** The private conversation with whoever sent it. */
  readonly sender: ConversationModel;
  /** Messages of rooms have none. */
  readonly envelope?: ReceivedEnvelope;
}

export interface RegularMessage {
  readonly body: string;
  readonly attachments: AttachmentRecord[];
  readonly preview: LinkPreviewRecord[];
  readonly quote: QuoteRecord | undefined;
  readonly flags: number;
  /** Seconds. */
  readonly expireTimer: number;
  readonly profile: OstrelService.DataMessage.ZefuProfile | undefined;
  readonly profileKey: Uint8Array | undefined;
  readonly reaction: OstrelService.DataMessage.Reaction | undefined;
  readonly openGroupInvitation: MessageAttributes['groupInvitation'];
  readonly payment: MessageAttributes['payment'];
  readonly sharedContact: MessageAttributes['sharedContact'];
}

export function toRegularMessage(message: OstrelService.DataMessage): RegularMessage {
  const { body, attachments, preview, quote, flags, expireTimer, profile, profileKey } = message;
  const { openGroupInvitation: invitation } = message;
  return {
    body: body ?? '',
    attachments: attachments.map(cleanAttachment),
    preview: preview.map(({ url, title, image }) => ({
      url,
      ...(title && { title }),
      ...(image && { image: cleanAttachment(image) }),
    })),
    quote: quote && cleanQuote(quote),
    flags: flags ?? 0,
    expireTimer: expireTimer ?? 0,
    profile,
    profileKey: profileKey?.length ? profileKey : undefined,
    reaction: message.reaction,
    openGroupInvitation: invitation && {
      url: invitation.url,
      name: removeDirectionOverrides(invitation.name),
    },
    payment: message.payment,
    sharedContact: message.sharedContact,
  };
}

function cleanQuote({ id, author, text, attachments }: OstrelService.DataMessage.Quote) {
  return {
    id: String(id),
    author,
    ...(text && { text }),
    attachments: attachments.map(({ contentType, fileName, thumbnail }) => ({
      ...(contentType && { contentType }),
      ...(fileName && { fileName }),
      ...(thumbnail && { thumbnail: cleanAttachment(thumbnail) }),
    })),
  };
}

/** Records are JSON: bytes become base64. */
function cleanAttachment(pointer: OstrelService.AttachmentPointer): AttachmentRecord {
  const { key, digest, ...others } = pointer;
  return {
    ...others,
    ...(key?.length && { key: fromUInt8ArrayToBase64(key) }),
    ...(digest?.length && { digest: fromUInt8ArrayToBase64(digest) }),
  };
}

/** A profile, a timer or a sync target alone are nothing to show. */
export function isMessageEmpty(message: RegularMessage): boolean {
  const { flags, body, attachments, preview, quote, reaction } = message;
  const { openGroupInvitation, payment, sharedContact } = message;
  return (
    flags === 0 &&
    !body &&
    attachments.length === 0 &&
    preview.length === 0 &&
    !(quote || reaction || openGroupInvitation || payment || sharedContact)
  );
}
