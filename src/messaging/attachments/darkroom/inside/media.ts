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

/** Without lists of other files, which lie on some server. */
const FORMATS = [MP4, QTFF, WEBM, MATROSKA, OGG, MP3, ADTS, WAVE, FLAC];

export const openMedia = (content: Blob) =>
  new Input({ formats: FORMATS, source: new BlobSource(content) });
