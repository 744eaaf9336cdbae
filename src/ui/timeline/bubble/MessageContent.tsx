/** The bubble of an ordinary message: who speaks, what it answers, its files, its text and its time. */
import { memo } from 'react';
import { useSelector } from 'react-redux';
import { formatFullDateTime } from '../../../core/time-text';
import type { StoreState } from '../../../state/store';
import {
  getMessageContentSelectorProps,
  getMessageContentWithStatusesSelectorProps,
} from '../../../state/timeline';
import { MessageQuote } from '../quote/MessageQuote';
import { Bubble, BubbleTime } from './Bubble';
import { contentKinds } from './content-kinds';
import { IsMessageVisibleProvider } from './IsMessageVisibleContext';
import { MessageAuthorText } from './MessageAuthorText';
import { MessageText } from './MessageText';

interface Props {
  readonly messageId: string;
  readonly isDetailView?: boolean;
}

export const MessageContent = memo(function MessageContent({ messageId, isDetailView }: Props) {
  const message = useSelector((state: StoreState) =>
    getMessageContentSelectorProps(state, messageId),
  );
  const { isDeleted = false, isTrustedForAttachmentDownload = false } =
    useSelector((state: StoreState) =>
      getMessageContentWithStatusesSelectorProps(state, messageId),
    ) ?? {};
  if (!message) {
    return null;
  }
  const { direction, text, timestamp, serverTimestamp, quote, previews, reacts } = message;
  const attachments = isDeleted ? [] : (message.attachments ?? []);
  const isLoneGif =
    attachments.length === 1 &&
    attachments[0]?.contentType === 'image/gif' &&
    !text &&
    !quote &&
    (direction === 'outgoing' || isTrustedForAttachmentDownload);
  const hasFiles = attachments.length > 0;
  const classes = [
    hasFiles && (text ? 'with-files' : 'files-only'),
    isLoneGif && 'lone-gif',
    reacts && 'with-reactions',
  ];
  return (
    <Bubble
      direction={direction}
      hasTail={message.lastMessageOfSeries && !isDetailView && !isLoneGif}
      className={classes.filter(Boolean).join(' ')}
      title={formatFullDateTime(serverTimestamp || timestamp)}
    >
      <MessageAuthorText messageId={messageId} />
      {quote && !isDeleted && <MessageQuote messageId={messageId} isDetailView={isDetailView} />}
      {hasFiles && contentKinds.attachments && (
        <IsMessageVisibleProvider>
          <contentKinds.attachments messageId={messageId} />
        </IsMessageVisibleProvider>
      )}
      {!hasFiles && !isDeleted && previews?.length && contentKinds.linkPreview && (
        <IsMessageVisibleProvider>
          <contentKinds.linkPreview messageId={messageId} />
        </IsMessageVisibleProvider>
      )}
      <MessageText messageId={messageId} />
      {!isDetailView && <BubbleTime timestamp={timestamp} />}
    </Bubble>
  );
});
