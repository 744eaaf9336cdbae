/** One picture of an attachment, in a box that has its size from the start. */
import { keyframes, styled } from 'styled-components';
import { useEncryptedFileFetch } from '../../state/media-hooks';
import { useDisableDrag } from '../../state/view-hooks';
import { MivraIcon } from '../icons';
import { Spinner } from '../kit/Spinner';

interface Picture {
  readonly contentType?: string;
  readonly caption?: string;
  readonly pending?: boolean;
}

interface Props<Attachment extends Picture> {
  /** Handed back to those who listen. */
  readonly attachment: Attachment;
  /** Of an encrypted file, or any that the page can load. Until there is one, a loader shows. */
  readonly url?: string;
  readonly alt: string;
  readonly width: number;
  readonly height: number;
  readonly onClick?: (attachment: Attachment) => void;
  /** With it there is a close button. */
  readonly onClickClose?: (attachment: Attachment) => void;
  readonly onError?: () => void;
  /** Fills the box, whatever is cut off. */
  readonly forceSquare?: boolean;
  /** For videos. */
  readonly playIconOverlay?: boolean;
  /** Across the darkened picture. */
  readonly overlayText?: string;
  /** The attachment's place in its message: the menu asks the picture under the pointer. */
  readonly attachmentIndex?: number;
}

export function Image<Attachment extends Picture>({
  attachment,
  url = '',
  alt,
  width,
  height,
  onClick,
  onClickClose,
  onError,
  forceSquare,
  playIconOverlay,
  overlayText,
  attachmentIndex,
}: Props<Attachment>) {
  const { contentType = '', caption, pending } = attachment;
  const { urlToLoad, loading } = useEncryptedFileFetch(url, contentType, false);
  const disableDrag = useDisableDrag();
  const isPending = pending || !url;
  const isShown = !isPending && !loading && urlToLoad !== '';
  return (
    <Tile
      // In a grid that lacks the room all tiles shrink alike.
      style={{
        width: `calc(${width} * var(--tile-unit, 1px))`,
        height: `calc(${height} * var(--tile-unit, 1px))`,
      }}
      className={isShown ? (forceSquare ? 'filled' : 'fitted') : undefined}
      data-attachmentindex={attachmentIndex}
    >
      {isShown ? (
        <img
          className="picture"
          src={urlToLoad}
          // The button over it has the name.
          alt={onClick ? '' : alt}
          onDragStart={disableDrag}
          onError={onError}
        />
      ) : (
        <span className="loader">
          <Spinner size={width < 80 ? 'small' : 'normal'} />
        </span>
      )}
      {caption && (
        <img
          className="caption"
          src="images/caption-shadow.svg"
          alt={i18n('imageCaptionIconAlt')}
          onDragStart={disableDrag}
        />
      )}
      {playIconOverlay && isShown && (
        <span className="play">
          <MivraIcon iconType="play" iconSize={24} />
        </span>
      )}
      {overlayText && <span className="text">{overlayText}</span>}
      {onClick && !isPending && (
        <button
          type="button"
          className="open"
          aria-label={overlayText ? `${alt} ${overlayText}` : alt}
          onClick={event => {
            event.stopPropagation();
            onClick(attachment);
          }}
        />
      )}
      {onClickClose && (
        <button
          type="button"
          className="close"
          aria-label={i18n('remove')}
          onClick={event => {
            event.stopPropagation();
            onClickClose(attachment);
          }}
        >
          <MivraIcon iconType="xWithCircle" iconSize={16} />
        </button>
      )}
    </Tile>
  );
}

const appear = keyframes`
  from { visibility: hidden; }
`;

/** One rule set for all parts: a gallery has hundreds of these. */
const Tile = styled.span`
  background: #00000026;
  border-radius: 12px;
  color: #fff;
  display: block;
  flex: none;
  overflow: hidden;
  position: relative;

  :root[data-theme='light'] &:not(.fitted) {
    background: #0000000f;
  }

  > * {
    position: absolute;
  }
  > .picture {
    height: 100%;
    object-fit: cover;
    width: 100%;
  }
  &.fitted {
    background: none;

    > .picture {
      object-fit: contain;
    }
  }

  > .loader,
  > .play,
  > .text {
    align-items: center;
    display: flex;
    inset: 0;
    justify-content: center;
  }
  /* What is there at once needs no loader. */
  > .loader {
    animation: ${appear} 1ms 300ms backwards;
  }

  > .caption {
    inset-inline-start: 6px;
    top: 6px;
  }
  > .play > svg {
    background: #fff;
    border-radius: 50%;
    box-sizing: content-box;
    color: #0f8930;
    padding: 12px;
  }
  > .text {
    background: #0009;
    font-size: 20px;
  }

  > button {
    background: none;
    border: 0;
    color: inherit;
    cursor: pointer;
    padding: 0;
  }
  > .open {
    border-radius: inherit;
    inset: 0;
    outline-offset: -2px;
  }
  > .close {
    border-radius: 50%;
    filter: drop-shadow(0 0 2px #000a);
    line-height: 0;
    outline-offset: -2px;
    padding: 6px;
    inset-inline-end: 0;
    top: 0;

    /* The cross is a hole, which a white picture would fill. */
    > svg {
      background: radial-gradient(#131313 5px, #0000 6px);
    }
  }
`;
