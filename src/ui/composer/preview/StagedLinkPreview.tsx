/** The preview that goes with the message, above its text. */
import { styled } from 'styled-components';
import { getDomain } from '../../../core/links';
import { MivraIconButton } from '../../icons';
import { MivraSpinner } from '../../kit/Spinner';
import { oneLine, twoLines } from '../../kit/Text';
import { Image } from '../../media/Image';
import { useObjectUrl } from '../../media/use-object-url';
import { aboveText } from '../layout';
import type { StagedLinkPreview as Staged } from './use-link-preview';

const SIDE = 72;

interface Props extends Staged {
  readonly onClose: () => void;
}

export function StagedLinkPreview({ url, isLoaded, title, image, onClose }: Props) {
  const imageUrl = useObjectUrl(image);
  const domain = getDomain(url) ?? '';
  if (isLoaded && !(title && domain)) {
    return null;
  }
  return (
    <Row>
      {!isLoaded && (
        <Loading>
          <MivraSpinner loading />
        </Loading>
      )}
      {image && imageUrl && (
        <Image
          attachment={{ contentType: image.type }}
          url={imageUrl}
          alt={i18n('stagedPreviewThumbnail', domain)}
          width={SIDE}
          height={SIDE}
          forceSquare
        />
      )}
      <span className="page">
        <b dir="auto">{title}</b>
        {isLoaded && <small>{domain}</small>}
      </span>
      <MivraIconButton
        iconType="xWithCircle"
        iconSize={24}
        aria-label={i18n('close')}
        onClick={onClose}
      />
    </Row>
  );
}

const Row = styled.div`
  ${aboveText}

  > button {
    align-self: start;
    color: var(--color-last-msg-txt);
  }
  > .page {
    display: grid;
    flex: 1;
    gap: 4px;
    min-width: 0;
  }
  b {
    font-weight: 500;
    ${twoLines}
  }
  small {
    color: var(--color-last-msg-txt);
    font-size: 12px;
    letter-spacing: 0.04em;
    text-transform: uppercase;
    ${oneLine}
  }
`;

const Loading = styled.span`
  align-items: center;
  background: #00000026;
  border-radius: 12px;
  display: flex;
  flex: none;
  height: ${SIDE}px;
  overflow: hidden;
  width: ${SIDE}px;

  :root[data-theme='light'] & {
    background: #0000000f;
  }
  img {
    height: 80px;
    width: 80px;
  }
  @media (prefers-reduced-motion: reduce) {
    && img {
      padding: 20px;
    }
  }
`;
