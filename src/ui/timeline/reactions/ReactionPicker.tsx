/** All emoji to react with, over the window and close to the button that asked for them. */
import { createPortal } from 'react-dom';
import { styled } from 'styled-components';
import { sendMessageReaction } from '../../../messaging/conversations/reactions';
import { MivraEmojiPanel } from '../../kit/emoji-panel/MivraEmojiPanel';
import { isMirrored } from '../../kit/reading-direction';
import { useDialog } from '../../kit/use-dialog';
import { isEscape } from '../../kit/use-window-key';
import { getWindowZoom } from '../../kit/window-zoom';

interface Place {
  readonly left: number;
  readonly top: number;
}

interface Props {
  readonly messageId: string;
  readonly place: Place;
  readonly onClose: () => void;
}

export function ReactionPicker({ messageId, place, onClose }: Props) {
  const dialog = useDialog(onClose);
  return createPortal(
    <Layer
      {...dialog}
      aria-label={i18n('react')}
      onMouseDown={({ target, currentTarget }) => target === currentTarget && onClose()}
      onBlur={({ relatedTarget, currentTarget }) => {
        if (relatedTarget && !currentTarget.contains(relatedTarget)) {
          onClose();
        }
      }}
      // Before the picker, which would only empty its search field.
      onKeyDownCapture={event => {
        if (isEscape(event.nativeEvent)) {
          event.stopPropagation();
          onClose();
        }
      }}
    >
      <div style={place}>
        <MivraEmojiPanel
          isModal
          onEmojiClicked={({ native }) => {
            sendMessageReaction(messageId, native);
            onClose();
          }}
        />
      </div>
    </Layer>,
    // The timeline would cut it off.
    document.body,
  );
}

/** Of the picker. In a low window it is less high. */
const WIDTH = 352;
const HEIGHT = 435;
const MARGIN = 10;
/** The composer stays in sight. */
const ROOM_BELOW = 90;

export function findPickerPlace(button: Element, isIncoming: boolean): Place {
  const zoom = getWindowZoom();
  const { left, right, top, bottom } = button.getBoundingClientRect();
  const before = isIncoming ? 240 : 150;
  const x = (left + right) / 2 / zoom - (isMirrored() ? WIDTH - before : before);
  const y = (top + bottom) / 2 / zoom - 39;
  const height = innerHeight / zoom;
  return {
    left: Math.max(MARGIN, Math.min(x, innerWidth / zoom - WIDTH - MARGIN)),
    top: Math.max(MARGIN, y + HEIGHT > height ? height - HEIGHT - ROOM_BELOW : y),
  };
}

const Layer = styled.div`
  inset: 0;
  outline: 0;
  position: fixed;
  z-index: 100;

  > div {
    position: absolute;
  }
`;
