/** The pictures and videos of one message, side by side. */
import { styled } from 'styled-components';
import { isVideoTypeSupported } from '../../messaging/attachments/kinds';
import type { PropsForAttachment } from '../../state/message-props';
import { Image } from './Image';

interface Props {
  /**
   * Just the pictures and videos, so a place in this list may differ from the place in the
   * message.
   */
  readonly pictures: readonly GridPicture[];
  /** Nothing is decrypted before. */
  readonly isVisible: boolean;
  /**
   * Both handlers get the whole entry back, so the owner can tell by its index which attachment is
   * meant.
   */
  readonly onError: (picture: GridPicture) => void;
  readonly onClick: (picture: GridPicture) => void;
}

export interface GridPicture {
  readonly attachment: PropsForAttachment;
  /** Its place in the message. */
  readonly index: number;
}

type Size = readonly [width: number, height: number];

/** The tiles of 1, 2, 3 ... pictures. What goes beyond has no tile of its own. */
const ARRANGEMENTS: readonly (readonly Size[])[] = [
  [[200, 200]],
  [
    [149, 149],
    [149, 149],
  ],
  // The others stand one above the other beside the first.
  [
    [199, 206],
    [99, 99],
    [99, 99],
  ],
  [
    [149, 149],
    [149, 149],
    [149, 149],
    [149, 149],
  ],
  [
    [149, 149],
    [149, 149],
    [97, 97],
    [96, 97],
    [97, 97],
  ],
];
const MAX_TILES = 5;
const GRID_CLASSES: Readonly<Record<number, string>> = { 1: 'of-one', 3: 'of-three' };

/**
 * The number of pictures chooses an arrangement, and each of its sizes becomes one tile. Until the
 * grid is visible the tiles get no address but already have their sizes, so nothing moves when the
 * pictures come.
 */
export function ImageGrid({ pictures, isVisible, onError, onClick }: Props) {
  // Two pictures take entry 1, and seven take entry 4, the one with five tiles. None at all asks
  // for entry -1, which does not exist, and gives an empty grid.
  const sizes = ARRANGEMENTS[Math.min(pictures.length, MAX_TILES) - 1] ?? [];
  const isAlone = pictures.length === 1;
  // With seven pictures this is 2, and the fifth tile says "+2". With five or fewer it is zero or
  // negative, and no text appears.
  const hidden = pictures.length - MAX_TILES;
  return (
    <Grid className={GRID_CLASSES[pictures.length]} data-visible={isVisible}>
      <div>
        {sizes.map(([width, height], tile) => {
          // The cast holds because an arrangement never has more tiles than there are pictures. A
          // new arrangement must have as many sizes as its place in the table, counted from 1.
          const picture = pictures[tile] as GridPicture;
          const { attachment, index } = picture;
          // Only a picture that stands alone may move: it loads the file itself and is shown
          // whole. Among others it is a still thumbnail, cut to its tile.
          const isAnimated = isAlone && attachment.mayMove;
          return (
            <Image
              key={index}
              attachment={attachment}
              attachmentIndex={index}
              url={
                isVisible ? (isAnimated ? attachment.url : getThumbnailUrl(attachment)) : undefined
              }
              alt={
                isAlone
                  ? getAlt(attachment)
                  : `${getAlt(attachment)} ${tile + 1} / ${pictures.length}`
              }
              width={width}
              height={height}
              forceSquare={!isAnimated}
              playIconOverlay={isVideoTypeSupported(attachment.contentType)}
              overlayText={hidden > 0 && tile === MAX_TILES - 1 ? `+${hidden}` : undefined}
              onError={() => onError(picture)}
              onClick={() => onClick(picture)}
            />
          );
        })}
      </div>
    </Grid>
  );
}

/** Never the file itself, which nobody has asked for. */
export const getThumbnailUrl = ({ thumbnail, screenshot }: PropsForAttachment): string =>
  thumbnail?.url || screenshot?.url || '';

const getAlt = ({ contentType }: PropsForAttachment): string =>
  i18n(isVideoTypeSupported(contentType) ? 'videoAttachmentAlt' : 'imageAttachmentAlt');

/**
 * Each row adds up to 306: 149 + 8 + 149, or 97 + 96 + 97 with two gaps. Three pictures make 199 +
 * 8 + 99, and the small ones reach 99 + 8 + 99 = 206 in height. In a room of 153 px a unit is half
 * a pixel, so tiles and gaps shrink together and the rows don't break. The unit is set on the
 * inner element because a container can't measure itself.
 */
const Grid = styled.div`
  --width: 306;
  container-type: inline-size;
  max-width: 100%;
  width: calc(var(--width) * 1px);

  &.of-one {
    --width: 200;
  }
  /* It would turn for as long as nobody scrolls there, and keep the machine busy. */
  &[data-visible='false'] .loader {
    display: none;
  }

  > div {
    --tile-unit: calc(100cqw / var(--width));
    display: flex;
    flex-wrap: wrap;
    gap: calc(8 * var(--tile-unit));
  }
  &.of-three > div {
    flex-direction: column;
    height: calc(206 * var(--tile-unit));
  }
`;
