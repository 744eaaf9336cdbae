/** The small picture of something shared. A click shows it large, with all others of its list beside it. */
import { useState } from 'react';
import { useDispatch } from 'react-redux';
import { styled } from 'styled-components';
import { formatDateTime } from '../../../core/time-text';
import { isImageTypeSupported, isVideoTypeSupported } from '../../../messaging/attachments/kinds';
import { type MediaItem, showLightBox } from '../../../state/conversations';
import { MivraIconButton } from '../../icons';
import { Image } from '../../media/Image';

interface Props {
  readonly mediaItem: MediaItem;
  readonly mediaItems: MediaItem[];
}

export function MediaGridItem({ mediaItem, mediaItems }: Props) {
  const dispatch = useDispatch();
  const [hasFailed, setHasFailed] = useState(false);
  const { attachment, contentType, thumbnailObjectUrl, messageTimestamp } = mediaItem;
  const isVideo = isVideoTypeSupported(contentType);
  const kind = i18n(isVideo ? 'videoAttachmentAlt' : 'lightboxImageAlt');
  const label = messageTimestamp ? `${kind}, ${formatDateTime(messageTimestamp)}` : kind;
  const open = () => dispatch(showLightBox({ media: mediaItems, attachment }));

  if (thumbnailObjectUrl && !hasFailed && (isVideo || isImageTypeSupported(contentType))) {
    return (
      <Image
        // Without its caption, whose sign has no room beside that of a film.
        attachment={{ contentType }}
        url={thumbnailObjectUrl}
        alt={label}
        width={1}
        height={1}
        forceSquare
        playIconOverlay={isVideo}
        onError={() => setHasFailed(true)}
        onClick={open}
      />
    );
  }
  return (
    <Sign>
      <MivraIconButton
        iconType={isVideo ? 'video' : isImageTypeSupported(contentType) ? 'gallery' : 'document'}
        iconSize="huge2"
        aria-label={label}
        onClick={open}
      />
    </Sign>
  );
}

const Sign = styled.span`
  background: #00000026;
  border-radius: 12px;
  display: flex;
  height: var(--tile-unit);
  width: var(--tile-unit);

  :root[data-theme='light'] & {
    background: #0000000f;
  }
  > button {
    color: var(--color-text-subtle);
    flex: 1;
  }
`;
