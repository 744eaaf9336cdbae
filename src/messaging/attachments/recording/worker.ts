/**
 * The entry of the worker that encodes one recording. It gets the sound as a stream, tells of its first piece by an empty
 * message, and answers once the stream has ended.
 */
import { encodeMp3, type SoundPiece } from './encode-mp3';

self.addEventListener('message', async ({ data }: MessageEvent<AsyncIterable<SoundPiece>>) =>
  self.postMessage(await encodeMp3(data, () => self.postMessage(undefined))),
);
