/** A sound of one channel, as a file. */
export const makeWav = (samples: Int16Array<ArrayBuffer>, rate: number): Blob =>
  new Blob(
    [
      'RIFF',
      Uint32Array.of(36 + samples.byteLength),
      'WAVEfmt ',
      Uint32Array.of(16),
      Uint16Array.of(1, 1),
      Uint32Array.of(rate, 2 * rate),
      Uint16Array.of(2, 16),
      'data',
      Uint32Array.of(samples.byteLength),
      samples,
    ],
    { type: 'audio/wav' },
  );
