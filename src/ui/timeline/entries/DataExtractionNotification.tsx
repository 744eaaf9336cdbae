/** A contact saved a file of ours, or took a screenshot. */
import { OstrelService } from '../../../core/schema';
import type { PropsForDataExtractionNotification } from '../../../state/message-props';
import { MivraIcon } from '../../icons';
import { ReadableMessage } from '../ReadableMessage';
import { NoticeLine } from './NoticeLine';

const { MEDIA_SAVED } = OstrelService.DataExtractionNotification.Type;

export function DataExtractionNotification(props: PropsForDataExtractionNotification) {
  const { type, name, source, messageId, receivedAt, isUnread } = props;
  const isSavedMedia = type === MEDIA_SAVED;
  return (
    <ReadableMessage messageId={messageId} receivedAt={receivedAt} isUnread={isUnread}>
      <NoticeLine>
        {isSavedMedia && <MivraIcon iconType="upload" iconSize="small" />}
        <span>{i18n(isSavedMedia ? 'savedTheFile' : 'tookAScreenshot', name || source)}</span>
      </NoticeLine>
    </ReadableMessage>
  );
}
