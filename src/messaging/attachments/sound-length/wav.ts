/** The length of a WAV, by the bytes that are there. */

/** PCM with whole or broken numbers, and the two codes of telephones. */
const FORMATS = [1, 3, 6, 7];
/** The format itself stands further on. */
const EXTENSIBLE = 0xfffe;
const FORMAT_CHUNK = 0x666d7420;
const DATA_CHUNK = 0x64617461;

export function measureWav(content: Uint8Array, view: DataView): number | undefined {
  let bytesPerSecond: number | undefined;
  for (let chunk = 12; ; ) {
    const name = view.getUint32(chunk);
    const start = chunk + 8;
    if (name === DATA_CHUNK) {
      return bytesPerSecond && (content.length - start) / bytesPerSecond;
    }
    if (name === FORMAT_CHUNK) {
      const read = (at: number) => view.getUint16(start + at, true);
      const format = read(0) === EXTENSIBLE ? read(24) : read(0);
      bytesPerSecond = FORMATS.includes(format)
        ? view.getUint32(start + 4, true) * read(2) * Math.ceil(read(14) / 8)
        : undefined;
    }
    const size = view.getUint32(chunk + 4, true);
    chunk = start + size + (size % 2);
  }
}
