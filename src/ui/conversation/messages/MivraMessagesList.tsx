/** The loaded messages, newest first: the element around them stands on its head. */
import { weakMapMemoize } from '@reduxjs/toolkit';
import type { MessageTypeEntry } from '../../../state/timeline';
import { Message } from '../../timeline/Message';
import { MessageDateBreak } from '../../timeline/MessageDateBreak';
import { CallNotification } from '../../timeline/notices/CallNotification';
import { DataExtractionNotification } from '../../timeline/notices/DataExtractionNotification';
import { GroupUpdateMessage } from '../../timeline/notices/GroupUpdateMessage';
import { MessageRequestResponse } from '../../timeline/notices/MessageRequestResponse';
import { TimerNotification } from '../../timeline/notices/TimerNotification';
import { MivraLastSeenIndicator } from './MivraLastSeenIndicator';
import { useShownEntries } from './use-shown-entries';

export function MivraMessagesList() {
  return useShownEntries().map(entry => drawEntry(entry));
}

/** An entry stays the same object until something changes in it, and its element stays with it. */
const drawEntry = weakMapMemoize((entry: MessageTypeEntry) => (
  <Entry key={entry.message.props.messageId} {...entry} />
));

/** From the bottom up. */
function Entry({ message, showDateBreak, showUnreadIndicator }: MessageTypeEntry) {
  const { messageId } = message.props;
  return (
    <>
      {drawRow(message)}
      {showDateBreak !== undefined && (
        <MessageDateBreak timestamp={showDateBreak} messageId={messageId} />
      )}
      {showUnreadIndicator && <MivraLastSeenIndicator />}
    </>
  );
}

function drawRow({ messageType, props }: MessageTypeEntry['message']) {
  switch (messageType) {
    case 'group-notification':
      return <GroupUpdateMessage {...props} />;
    case 'message-request-response':
      return <MessageRequestResponse {...props} />;
    case 'data-extraction':
      return <DataExtractionNotification {...props} />;
    case 'timer-notification':
      return <TimerNotification {...props} />;
    case 'call-notification':
      return <CallNotification {...props} />;
    default:
      return <Message {...props} />;
  }
}
