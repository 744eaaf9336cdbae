/** What the screens hand over when the user sends something. */
import type {
  AttachmentRecord,
  LinkPreviewRecord,
  MessageAttributes,
  QuoteRecord,
} from '../../data/message-record';

export interface OutgoingMessageParams {
  readonly body: string;
  readonly attachments?: readonly AttachmentRecord[];
  /** An empty record counts as none. */
  readonly quote?: QuoteRecord | Record<string, never>;
  readonly preview?: readonly LinkPreviewRecord[];
  readonly groupInvitation?: MessageAttributes['groupInvitation'];
  readonly payment?: MessageAttributes['payment'];
  readonly sharedContact?: MessageAttributes['sharedContact'];
}
