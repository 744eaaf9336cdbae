/** The row of a message, or of an invitation, a payment or a shared contact. */
import type {
  PropsForGroupInvitation,
  PropsForPayment,
  PropsForSharedContact,
} from '../../state/message-props';

/** From this width on, the picture of a link preview is shown in full. */
export const MINIMUM_LINK_PREVIEW_IMAGE_WIDTH = 200;

/** What the timeline's entry has; an ordinary message has its id alone. */
export type MessageProps = {
  readonly messageId: string;
  /** Inside the dialog with the message's details. */
  readonly isDetailView?: boolean;
} & (PropsForGroupInvitation | PropsForPayment | PropsForSharedContact | object);

export function Message(_props: MessageProps): React.ReactNode {
  throw new Error('not built yet');
}
