/** A file that is no picture. A click saves it, or fetches it while it is missing. */
import { useState } from 'react';
import { styled } from 'styled-components';
import { showOrSaveAttachment } from '../../../messaging/actions/show-attachment';
import { getExtensionForDisplay } from '../../../messaging/attachments/names';
import type { PropsForAttachment } from '../../../state/message-props';
import { oneLine } from '../../kit/Text';
import { FileIcon } from '../../media/FileIcon';
import { FileLine } from './FileLine';

interface Props {
  readonly attachment: PropsForAttachment;
  /** Its place in the message. */
  readonly index: number;
  readonly message: Parameters<typeof showOrSaveAttachment>[0];
}

export function FileRow({ attachment, index, message }: Props) {
  const { fileName, fileSize, url, pending, error } = attachment;
  const [isTried, setIsTried] = useState(false);
  return (
    <Row
      data-attachmentindex={index}
      onClick={event => {
        event.stopPropagation();
        showOrSaveAttachment(message, index, setIsTried);
      }}
    >
      <FileIcon
        extension={getExtensionForDisplay(attachment)}
        isMissing={!url}
        isPending={pending || isTried}
      />
      <span className="words">
        <span className="name" dir="auto">
          {fileName || i18n('unnamedFile')}
        </span>
        <span>{error ? i18n('attachmentDownloadFailed') : <bdi>{fileSize}</bdi>}</span>
      </span>
    </Row>
  );
}

const Row = styled(FileLine)`
  background: none;
  border-radius: 12px;
  justify-self: start;
  max-width: 100%;
  padding-block: 0;
  padding-inline: 0 10px;

  .name {
    font-size: 14px;
    max-width: 231px;
    ${oneLine}
  }
`;
