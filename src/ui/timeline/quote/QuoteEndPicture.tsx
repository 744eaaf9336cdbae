/** The thumbnail of a quoted file, or a picture of its kind. */
import { useState } from 'react';
import { styled } from 'styled-components';
import { useEncryptedFileFetch } from '../../../state/media-hooks';
import { useDisableDrag } from '../../../state/view-hooks';
import type { QuotePicture } from './quoted-attachment';

interface Props {
  readonly picture: QuotePicture;
  /** Where the encrypted thumbnail lies. */
  readonly thumbnail?: string;
}

export function QuoteEndPicture({ picture, thumbnail }: Props) {
  const [isBroken, setIsBroken] = useState(false);
  const isVideo = picture === 'movie';
  return (
    <Square>
      {thumbnail && !isBroken && (isVideo || picture === 'image') ? (
        <>
          <QuoteImage url={thumbnail} onError={() => setIsBroken(!isVideo)} />
          {isVideo && <QuoteIcon name="play" size={20} />}
        </>
      ) : (
        <QuoteIcon name={picture} size={22} />
      )}
    </Square>
  );
}

function QuoteImage({ url, onError }: { readonly url: string; readonly onError: () => void }) {
  const { urlToLoad } = useEncryptedFileFetch(url, 'image/jpeg', false);
  const disableDrag = useDisableDrag();
  return urlToLoad ? (
    <img
      src={urlToLoad}
      alt={i18n('quoteThumbnailAlt')}
      onDragStart={disableDrag}
      onError={onError}
    />
  ) : null;
}

interface IconProps {
  readonly name: QuotePicture | 'play' | 'broken-link';
  readonly size: number;
}

/** A drawing of `images/` in the colour of the text around it. */
export const QuoteIcon = ({ name, size }: IconProps) => (
  <Drawing
    style={{ height: size, maskImage: `url(images/${name}.svg)`, width: size }}
    aria-hidden="true"
  />
);

const Drawing = styled.span`
  background: currentColor;
  display: block;
  flex: none;
  mask-size: 100% 100%;
`;

const Square = styled.span`
  align-items: center;
  align-self: center;
  background: #00000026;
  border-radius: 8px;
  display: flex;
  flex: none;
  height: 38px;
  justify-content: center;
  overflow: hidden;
  position: relative;
  width: 38px;

  img {
    height: 100%;
    object-fit: cover;
    width: 100%;
  }
  img + span {
    color: #fff;
    filter: drop-shadow(0 0 2px #000a);
    position: absolute;
  }
`;
