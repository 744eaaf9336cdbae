/**
 * The entry of the worker that encodes one recording. It gets the sound as a stream, tells of its first piece by an empty
 * message, and answers once the stream has ended, or has come to the time that a second message names.
 */
import { createEnd, encodeMp3, type SoundPiece } from './encode-mp3';

const end = createEnd();

self.addEventListener(
  'message',
  async ({ data }: MessageEvent<AsyncIterable<SoundPiece> | number>) => {
    if (typeof data === 'number') {
      end.setTo(data);
    } else {
      self.postMessage(await encodeMp3(data, () => self.postMessage(undefined), end.isBefore));
    }
  },
);
