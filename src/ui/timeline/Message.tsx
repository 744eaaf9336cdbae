/** The row of an ordinary message. One with a card has that as its child, in place of text and files. */
import { memo, type ReactNode } from 'react';
import { useSelector } from 'react-redux';
import type { MessageSubject } from '../../messaging/actions/message-operations';
import type { StoreState } from '../../state/store';
import { getMessageRow } from '../../state/timeline';
import { GenericReadableMessage } from './GenericReadableMessage';

/** What a card has for the menu is given on to it. */
export interface MessageProps extends Pick<MessageSubject, 'acceptUrl' | 'txnId'> {
  readonly messageId: string;
  /** Inside the dialog with the message's details. */
  readonly isDetailView?: boolean;
  readonly children?: ReactNode;
}

/** Reads the message once for all parts of its row: the timeline has many. */
export const Message = memo(function Message(props: MessageProps) {
  const message = useSelector((state: StoreState) => getMessageRow(state, props.messageId));
  // Others see a placeholder for it; we need none.
  const isGone = !message || (message.isDeleted && message.direction === 'outgoing');
  return isGone ? null : <GenericReadableMessage {...props} message={message} />;
});
