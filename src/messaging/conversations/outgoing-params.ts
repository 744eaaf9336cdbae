/** What the screens hand over when the user sends something. */
import type {
  AttachmentRecord,
  LinkPreviewRecord,
  MessageAttributes,
  QuoteRecord,
} from '../../data/message-record';

export interface OutgoingMessageParams {
  readonly body: string;
  readonly attachments?: AttachmentRecord[];
  /** An empty record counts as none. */
  readonly quote?: QuoteRecord | { readonly id?: undefined };
  readonly preview?: LinkPreviewRecord[];
  readonly groupInvitation?: MessageAttributes['groupInvitation'];
  readonly payment?: MessageAttributes['payment'];
  readonly sharedContact?: MessageAttributes['sharedContact'];
}
