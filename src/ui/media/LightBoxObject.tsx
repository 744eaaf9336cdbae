/** What the light box shows: the picture, the video, or a sign of what cannot be shown. */
import type { FocusEvent } from 'react';
import { styled } from 'styled-components';
import {
  isImage,
  isImageTypeSupported,
  isVideo,
  isVideoTypeSupported,
} from '../../messaging/attachments/kinds';
import type { MediaItem } from '../../state/conversations';
import { useEncryptedFileFetch } from '../../state/media-hooks';
import { useDisableDrag } from '../../state/view-hooks';
import { Spinner } from '../kit/Spinner';
import { playAlone } from './play-alone';

export function LightBoxObject({
  objectURL = '',
  contentType,
}: Pick<MediaItem, 'objectURL' | 'contentType'>) {
  const { urlToLoad, loading } = useEncryptedFileFetch(objectURL, contentType, false);
  const disableDrag = useDisableDrag();
  const isPicture = isImageTypeSupported(contentType);
  if (!objectURL || !(isPicture || isVideoTypeSupported(contentType))) {
    return <Sign style={{ maskImage: `url(images/${getSign(contentType, objectURL)}.svg)` }} />;
  }
  if (loading) {
    return <Spinner />;
  }
  return isPicture ? (
    <Picture src={urlToLoad} alt={i18n('lightboxImageAlt')} onDragStart={disableDrag} />
  ) : (
    <Picture as="video" src={urlToLoad} {...videoControls} autoPlay />
  );
}

/** Without what the browser adds: a way to save the film of which its sender hears nothing, and a window of its own. */
export const videoControls = {
  controls: true,
  controlsList: 'nodownload',
  disablePictureInPicture: true,
  onFocus: leaveKeysToDialog,
  ...playAlone,
  ref: hearEscape,
} as const;

/** The browser's controls keep every key to themselves once they are clicked, also the one that closes the dialog. */
function leaveKeysToDialog({ currentTarget: film, nativeEvent }: FocusEvent<HTMLElement>): void {
  // Their menu takes the focus by itself, with no device behind it, and closes without.
  const isByDevice = 'sourceCapabilities' in nativeEvent && nativeEvent.sourceCapabilities;
  if (isByDevice && !film.matches(':focus-visible')) {
    film.closest<HTMLElement>('[role="dialog"]')?.focus();
  }
}

/** Once their menu was open they keep the keys again, but tell of Escape in this way. Older browsers don't. */
function hearEscape(film: HTMLVideoElement): (() => void) | undefined {
  if (!('CloseWatcher' in globalThis)) {
    return undefined;
  }
  const watcher = new CloseWatcher();
  watcher.onclose = () => {
    // Anywhere else the key itself was heard.
    if (document.activeElement === film) {
      film.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', bubbles: true }));
    }
  };
  return () => watcher.destroy();
}

function getSign(contentType: string, objectURL: string): string {
  if (!objectURL) {
    return 'alert-outline';
  }
  if (isImage(contentType)) {
    return 'image';
  }
  return isVideo(contentType) ? 'video' : 'file';
}

const Picture = styled.img`
  display: block;
  max-height: 80cqh;
  max-width: min(80cqw, 100%);
`;

const Sign = styled.span`
  background: #bebebe;
  height: 200px;
  mask-position: center;
  mask-repeat: no-repeat;
  mask-size: contain;
  width: 200px;
`;
