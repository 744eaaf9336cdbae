/** One row of the timeline. Each type of message has one component, which is entered here. */
import type { ComponentType } from 'react';
import type { TimelineMessage, TimelineProps } from '../../../state/timeline';
import { Message } from '../Message';
import { CallNotification } from './CallNotification';
import { DataExtractionNotification } from './DataExtractionNotification';
import { GroupInvitation } from './GroupInvitation';
import { GroupUpdateMessage } from './GroupUpdateMessage';
import { MessageRequestResponse } from './MessageRequestResponse';
import { PaymentMessage } from './PaymentMessage';
import { SharedContactCardMessage } from './SharedContactCardMessage';
import { TimerNotification } from './TimerNotification';

interface DetailView {
  /** Inside the dialog with the message's details, which only rows with a menu open. */
  readonly isDetailView?: boolean;
}

const ROWS: {
  readonly [Type in keyof TimelineProps]: ComponentType<TimelineProps[Type] & DetailView>;
} = {
  'regular-message': Message,

  // Cards: a `Message` around what they show in place of text and files.
  'group-invitation': GroupInvitation,
  payment: PaymentMessage,
  'shared-contact': SharedContactCardMessage,

  // Notices: a `ReadableMessage` around their text.
  'call-notification': CallNotification,
  'data-extraction': DataExtractionNotification,
  'group-notification': GroupUpdateMessage,
  'message-request-response': MessageRequestResponse,
  'timer-notification': TimerNotification,
};

export function TimelineEntry({ messageType, props, isDetailView }: TimelineMessage & DetailView) {
  const Row = ROWS[messageType] as ComponentType<typeof props & DetailView>;
  return <Row {...props} isDetailView={isDetailView} />;
}
