/** A staged file that has no picture. */
import { styled } from 'styled-components';
import { getExtensionForDisplay } from '../../../messaging/attachments/names';
import type { StagedAttachment } from '../../../state/staged-attachments';
import { MivraIconButton } from '../../icons';
import { twoLines } from '../../kit/Text';
import { tooltip } from '../../kit/TooltipHost';
import { FileIcon } from '../../media/FileIcon';

interface Props {
  readonly attachment: StagedAttachment;
  /**
   * Gets the whole attachment back, so the list can give one function to all its tiles.
   */
  readonly onClose: (attachment: StagedAttachment) => void;
}

/**
 * The name is cut after two lines, so the tooltip carries it in full. With dir="auto" the name
 * follows its own script, not the direction of the interface.
 */
export function StagedGenericAttachment({ attachment, onClose }: Props) {
  return (
    <Tile {...tooltip(attachment.fileName)}>
      <FileIcon extension={getExtensionForDisplay(attachment)} />
      <span className="name" dir="auto">
        {attachment.fileName}
      </span>
      <span className="close">
        <MivraIconButton
          iconType="xWithCircle"
          iconSize={16}
          padding="6px"
          aria-label={i18n('remove')}
          onClick={() => onClose(attachment)}
        />
      </span>
    </Tile>
  );
}

/**
 * Positioned so that the close button can sit in its corner, outside the centred column. The
 * background is black at about 15% (hex 26 is 38 of 255), and at about 6% in the light theme.
 */
const Tile = styled.div`
  align-items: center;
  background: #00000026;
  border-radius: 12px;
  display: flex;
  flex: none;
  flex-direction: column;
  font-size: 12px;
  gap: 8px;
  height: 120px;
  justify-content: center;
  line-height: 1.4;
  padding: 0 8px;
  position: relative;
  text-align: center;
  width: 100px;

  :root[data-theme='light'] & {
    background: #0000000f;
  }

  > .name {
    max-width: 100%;
    ${twoLines}
  }
  > .close {
    line-height: 0;
    position: absolute;
    inset-inline-end: 0;
    top: 0;
  }
`;
