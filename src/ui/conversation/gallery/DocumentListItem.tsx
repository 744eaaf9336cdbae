/** A file that was shared. A click saves it, or fetches it while it is missing. */
import { useSelector } from 'react-redux';
import { styled } from 'styled-components';
import { formatDate } from '../../../core/time-text';
import { saveOrFetchAttachment } from '../../../messaging/actions/save-attachment';
import { getExtensionForDisplay } from '../../../messaging/attachments/names';
import { getSelectedConversationKey, type MediaItem } from '../../../state/conversations';
import { oneLine } from '../../kit/Text';
import { FileIcon } from '../../media/FileIcon';

export function DocumentListItem({ mediaItem }: { readonly mediaItem: MediaItem }) {
  const convoId = useSelector(getSelectedConversationKey) ?? '';
  const { attachment, messageId, messageSender: sender, messageTimestamp: timestamp } = mediaItem;
  const { fileName, fileSize, url, pending } = attachment;
  return (
    <Row
      type="button"
      onClick={() =>
        saveOrFetchAttachment(
          { messageId, attachments: [attachment], timestamp, sender, convoId },
          0,
        )
      }
    >
      <FileIcon
        extension={getExtensionForDisplay(attachment)}
        isMissing={!url}
        isPending={pending}
      />
      <span className="words">
        <b dir="auto">{fileName || i18n('unnamedFile')}</b>
        <span className="facts">
          <bdi>{fileSize}</bdi>
          <time>{formatDate(timestamp)}</time>
        </span>
      </span>
    </Row>
  );
}

const Row = styled.button`
  align-items: center;
  background: none;
  border: 0;
  color: var(--color-text);
  cursor: pointer;
  display: flex;
  font-size: 13px;
  gap: 10px;
  height: 72px;
  padding: 0 4px;
  text-align: start;
  width: 100%;

  & + & {
    border-top: 1px solid var(--color-mivra-border);
  }
  &:hover {
    background: var(--color-conversation-item-has-unread);
  }
  &:focus-visible {
    outline-offset: -2px;
  }

  > .words {
    color: var(--color-text-subtle);
    display: grid;
    flex: 1;
    gap: 2px;
    min-width: 0;
  }
  b {
    color: var(--color-text);
    font-size: 14px;
    font-weight: 600;
    ${oneLine}
  }
  .facts {
    display: flex;
  }
  time {
    margin-inline-start: auto;
  }
`;
