/**
 * The protobuf runtime of the generated message functions. The 64-bit integers of varint fields are plain numbers: times
 * in milliseconds stay far below 2^53. Those of fixed64 fields are ids that may use all 64 bits, so they are decimal text.
 */
import protobuf from 'protobufjs/minimal.js';

const { Reader, Writer, util } = protobuf;

Object.assign(util, { Long: null });
protobuf.configure();

Object.assign(Reader.prototype, {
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
