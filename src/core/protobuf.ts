/**
 * The protobuf runtime of the generated message functions. The 64-bit integers of varint fields are plain numbers: times
 * in milliseconds stay far below 2^53. Those of fixed64 fields are ids that may use all 64 bits, so they are decimal text.
 */
import protobuf from 'protobufjs/minimal.js';

const { Reader, Writer, util } = protobuf;

Object.assign(util, { Long: null });
protobuf.configure();

/**
 * Far more than honest messages hold. Whoever writes to us could send millions of empty ones, at two bytes each: they would
 * take all the memory, and once more after every start.
 */
const MOST_FIELDS = 100_000;

interface CountingReader extends protobuf.Reader {
  /** Of the whole message, with all that lie within it. */
  fieldCount: number;
}

const { tag } = Reader.prototype;

Object.assign(Reader.prototype, {
  fieldCount: 0,
  /** Stands before each field. */
  tag(this: CountingReader): number {
    this.fieldCount += 1;
    if (this.fieldCount > MOST_FIELDS) {
      throw new Error(`A message holds more than ${MOST_FIELDS} fields`);
    }
    return tag.call(this);
  },
  fixed64(this: protobuf.Reader): string {
    const low = BigInt(this.fixed32());
    return String((BigInt(this.fixed32()) << 32n) | low);
  },
});
Object.assign(Writer.prototype, {
  fixed64(this: protobuf.Writer, id: string): protobuf.Writer {
    const value = BigInt(id);
    return this.fixed32(Number(value & 0xffff_ffffn)).fixed32(Number(value >> 32n));
  },
});

export default protobuf;
