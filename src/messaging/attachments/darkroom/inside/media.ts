/** Films and recordings, read packet by packet. */
import {
  ADTS,
  BlobSource,
  FLAC,
  Input,
  MATROSKA,
  MP3,
  MP4,
  OGG,
  QTFF,
  WAVE,
  WEBM,
} from 'mediabunny';
import { loadMediaWhileHidden } from '../../../../shell/page/hidden-media';

/** Without lists of other files, which lie on some server. */
const FORMATS = [MP4, QTFF, WEBM, MATROSKA, OGG, MP3, ADTS, WAVE, FLAC];

export const openMedia = (content: Blob) =>
  new Input({ formats: FORMATS, source: new BlobSource(content) });

/**
 * Once the user plays it, the browser's own player reads it in the window, in other ways than we do here. Some contents end its
 * process: they may do so now. Those that it can't play do no harm there. Gives the length in seconds, where the player tells it.
 */
export async function tryPlayer(content: Blob): Promise<number> {
  if (document.hidden) {
    await loadMediaWhileHidden();
  }
  const player = document.createElement('video');
  const url = URL.createObjectURL(content);
  await new Promise(resolve => {
    player.onloadedmetadata = resolve;
    player.onerror = resolve;
    player.preload = 'metadata';
    player.src = url;
  });
  const { duration } = player;
  player.removeAttribute('src');
  player.load();
  URL.revokeObjectURL(url);
  return duration;
}
