/**
 * The protobuf runtime of the generated message functions. Its 64-bit integers are plain numbers: times in milliseconds
 * and file ids stay far below 2^53.
 */
import protobuf from 'protobufjs/minimal.js';

Object.assign(protobuf.util, { Long: null });
protobuf.configure();

export default protobuf;
