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
import { oneLine } from '../../kit/Text';
import { VerticalLine } from '../bubble/VerticalLine';
import { FileLine } from './FileLine';

interface Props {
  readonly messageId: string;
  readonly attachments: readonly PropsForAttachment[];
}

export function ClickToTrustSender({ messageId, attachments }: Props) {
  const { icon, label } = describeKind(attachments[0]?.contentType);
  return (
    <Panel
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
    return { icon: 'audio', label: i18n('audio') };
  }
  return isVideoTypeSupported(contentType)
    ? { icon: 'video', label: i18n('video') }
    : { icon: 'document', label: 'Document' };
}

const Panel = styled(FileLine)`
  background: #00000026;
  border-radius: 10px;
  max-width: 100%;
  padding-block: 8px;
  padding-inline: 8px 14px;

  :root[data-theme='light'] & {
    background: var(--color-input-background);
  }

  > .words {
    ${oneLine}
  }
  .kind {
    align-items: center;
    display: flex;
    font-size: 14px;
    font-weight: 600;
    gap: 6px;
  }
`;
