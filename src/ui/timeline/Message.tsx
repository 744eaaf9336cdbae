/** The row of a message, or of an invitation, a payment or a shared contact. */
import { memo } from 'react';
import { useSelector } from 'react-redux';
import type {
  PropsForGroupInvitation,
  PropsForPayment,
  PropsForSharedContact,
} from '../../state/message-props';
import type { StoreState } from '../../state/store';
import { getMessageRow } from '../../state/timeline';
import { GenericReadableMessage } from './GenericReadableMessage';

/** From this width on, the picture of a link preview is shown in full. */
export const MINIMUM_LINK_PREVIEW_IMAGE_WIDTH = 200;

/** What the timeline's entry has; an ordinary message has its id alone. */
export type MessageProps = (
  | { readonly messageId: string }
  | PropsForGroupInvitation
  | PropsForPayment
  | PropsForSharedContact
) & {
  /** Inside the dialog with the message's details. */
  readonly isDetailView?: boolean;
};

/** Reads the message once for all parts of its row: the timeline has many. */
export const Message = memo(function Message(props: MessageProps) {
  const message = useSelector((state: StoreState) => getMessageRow(state, props.messageId));
  // Others see a placeholder for it; we need none.
  const isGone = !message || (message.isDeleted && message.direction === 'outgoing');
  return isGone ? null : <GenericReadableMessage {...props} message={message} />;
});
