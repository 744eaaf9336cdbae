/** A contact saved a file of ours, or took a screenshot. */
import { OstrelService } from '../../../core/schema';
import type { PropsForDataExtractionNotification } from '../../../state/message-props';
import { ReadableMessage } from '../ReadableMessage';
import { NotificationBubble } from './NotificationBubble';

const { MEDIA_SAVED } = OstrelService.DataExtractionNotification.Type;

export function DataExtractionNotification(props: PropsForDataExtractionNotification) {
  const { type, name, source, messageId, receivedAt, isUnread } = props;
  const isSavedMedia = type === MEDIA_SAVED;
  return (
    <ReadableMessage messageId={messageId} receivedAt={receivedAt} isUnread={isUnread}>
      <NotificationBubble
        iconType={isSavedMedia ? 'upload' : undefined}
        notificationText={i18n(isSavedMedia ? 'savedTheFile' : 'tookAScreenshot', name || source)}
      />
    </ReadableMessage>
  );
}
