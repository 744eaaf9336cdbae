/** What a linked page says of itself. Its sender fetched it; whoever gets the message asks nobody. */
import { styled } from 'styled-components';
import { isImageTypeSupported } from '../../../messaging/attachments/kinds';
import type { PropsForPreview } from '../../../state/message-props';
import { MivraIcon } from '../../icons';
import { Image } from '../../media/Image';

/** From this width on, the picture takes the place of the link's icon. */
const MINIMUM_LINK_PREVIEW_IMAGE_WIDTH = 200;

export function MessagePreview({ title, domain, image }: PropsForPreview) {
  const picture = image && isImageTypeSupported(image.contentType) ? image : undefined;
  const isFullSize = (picture?.width ?? 0) >= MINIMUM_LINK_PREVIEW_IMAGE_WIDTH;
  const show = (side: number) =>
    picture && (
      <Image
        attachment={picture}
        url={picture.url}
        alt={i18n('previewThumbnail', domain ?? '')}
        width={side}
        height={side}
        forceSquare
      />
    );
  return (
    <Card>
      {isFullSize ? (
        show(68)
      ) : (
        <>
          <LinkTile>
            <MivraIcon iconType="openLink" iconSize="medium" />
          </LinkTile>
          {picture ? show(72) : <Placeholder />}
        </>
      )}
      <span>
        <b dir="auto">{title}</b>
        <small>{domain}</small>
      </span>
    </Card>
  );
}

/** A shade of the bubble, on either side. */
const SHADE = 'color-mix(in srgb, #000 22%, #0000)';

const Card = styled.div`
  align-items: center;
  background: ${SHADE};
  border-radius: 12px;
  display: flex;
  gap: 10px;
  margin: -2px -7px 10px;
  padding: 6px;

  :root[data-theme='light'] .incoming & {
    background: #0000000d;
  }
  > span:last-child {
    flex: 1;
    min-width: 0;
  }
  b {
    -webkit-box-orient: vertical;
    display: -webkit-box;
    font-weight: 500;
    -webkit-line-clamp: 2;
    overflow: hidden;
    overflow-wrap: anywhere;
  }
  small {
    font-size: 12px;
    text-transform: uppercase;
  }
`;

const LinkTile = styled.span`
  align-items: center;
  background: ${SHADE};
  border-radius: 10px;
  display: flex;
  flex: none;
  height: 68px;
  justify-content: center;
  width: 68px;

  :root[data-theme='light'] .incoming & {
    background: #00000012;
  }
`;

const Placeholder = styled.span`
  background: ${SHADE};
  border-radius: 50% 50% 50% 4px;
  flex: none;
  height: 54px;
  width: 54px;

  :root[data-theme='light'] .incoming & {
    background: #00000012;
  }
`;
