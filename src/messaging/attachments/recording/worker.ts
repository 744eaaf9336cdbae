/** The entry of the worker that encodes one recording: it gets the sound as a stream, and answers once that has ended. */
import { encodeMp3, type SoundPiece } from './encode-mp3';

self.addEventListener('message', async ({ data }: MessageEvent<AsyncIterable<SoundPiece>>) =>
  self.postMessage(await encodeMp3(data)),
);
