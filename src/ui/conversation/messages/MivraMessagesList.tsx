/** The loaded messages, newest first: the element around them stands on its head. */
import { weakMapMemoize } from '@reduxjs/toolkit';
import { useSelector } from 'react-redux';
import { getOldBottomMessageId, type MessageTypeEntry } from '../../../state/timeline';
import { FailureBoundary } from '../../kit/FailureBoundary';
import { TimelineEntry } from '../../timeline/entries/TimelineEntry';
import { MessageDateBreak } from '../../timeline/MessageDateBreak';
import { KeepPlace } from './KeepPlace';
import { MivraLastSeenIndicator } from './MivraLastSeenIndicator';
import { useShownEntries } from './use-shown-entries';

export function MivraMessagesList() {
  const isNewerPageDue = useSelector(getOldBottomMessageId) !== null;
  const entries = useShownEntries();
  return (
    <KeepPlace isNewerPageDue={isNewerPageDue}>{entries.map(entry => drawEntry(entry))}</KeepPlace>
  );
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
      <FailureBoundary>
        <TimelineEntry {...message} />
      </FailureBoundary>
      {showDateBreak !== undefined && (
        <MessageDateBreak timestamp={showDateBreak} messageId={messageId} />
      )}
      {showUnreadIndicator && <MivraLastSeenIndicator />}
    </>
  );
}
