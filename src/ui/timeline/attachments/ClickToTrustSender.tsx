/** Stands in a bubble for the files of a contact whom the user has not trusted yet. */
import { styled } from 'styled-components';
import { fetchFilesOfMessage } from '../../../messaging/actions/trust-sender';
import {
  isAudio,
  isImageTypeSupported,
  isVideoTypeSupported,
} from '../../../messaging/attachments/kinds';
import type { MivraIconType } from '../../../state/look';
import type { PropsForAttachment } from '../../../state/message-props';
import { MivraIcon } from '../../icons';
import { VerticalLine } from '../bubble/VerticalLine';

interface Props {
  readonly messageId: string;
  readonly attachments: readonly PropsForAttachment[];
}

export function ClickToTrustSender({ messageId, attachments }: Props) {
  const { icon, label } = describeKind(attachments[0]?.contentType);
  return (
    <Panel
      type="button"
      onClick={event => {
        event.stopPropagation();
        fetchFilesOfMessage(messageId);
      }}
    >
      <VerticalLine $direction="incoming" />
      <span className="words">
        <span className="kind">
          <MivraIcon iconType={icon} iconSize="small" />
          {label}
        </span>
        {i18n('clickToTrustContact')}
      </span>
    </Panel>
  );
}

function describeKind(contentType: string | undefined): { icon: MivraIconType; label: string } {
  if (isImageTypeSupported(contentType)) {
    return { icon: 'gallery', label: 'Image' };
  }
  if (isAudio(contentType)) {
    return { icon: 'audio', label: 'Audio' };
  }
  return isVideoTypeSupported(contentType)
    ? { icon: 'video', label: 'Video' }
    : { icon: 'document', label: 'Document' };
}

const Panel = styled.button`
  align-items: center;
  background: #00000026;
  border: 0;
  border-radius: 10px;
  color: inherit;
  cursor: pointer;
  display: flex;
  font-size: 13px;
  gap: 10px;
  line-height: 1.5;
  padding: 8px 14px 8px 8px;
  text-align: start;

  :root[data-theme='light'] & {
    background: var(--color-input-background);
  }

  > .words {
    display: grid;
    min-width: 0;
    overflow: hidden;
    text-overflow: ellipsis;
    white-space: nowrap;
  }
  .kind {
    align-items: center;
    display: flex;
    font-size: 14px;
    font-weight: 600;
    gap: 6px;
  }
`;
