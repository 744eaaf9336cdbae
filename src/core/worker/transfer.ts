/**
 * Byte arrays go from thread to thread by transfer, which takes no time. Left to the message itself, a large one is
 * copied several times over.
 */

const spared = new WeakSet<Uint8Array>();

/** Says of a job's argument that the caller will not touch it again, which saves a copy. */
export function spare(bytes: Uint8Array): Uint8Array {
  spared.add(bytes);
  return bytes;
}

/** The arguments as they can be posted. Callers keep their own bytes, but for those that they spared. */
export function detachable(args: readonly unknown[]): unknown[] {
  return args.map(arg =>
    arg instanceof Uint8Array && !(spared.has(arg) && ownsBuffer(arg)) ? new Uint8Array(arg) : arg,
  );
}

/** What changes threads with the values: the buffers of bytes, and decoded pictures. */
export function buffersOf(values: readonly unknown[]): Transferable[] {
  const bytes = values.filter(value => value instanceof Uint8Array).filter(ownsBuffer);
  return [...bytes.map(({ buffer }) => buffer), ...values.filter(isDecodedPicture)];
}

/** Node.js has none. */
const isDecodedPicture = (value: unknown): value is ImageBitmap =>
  globalThis.ImageBitmap !== undefined && value instanceof ImageBitmap;

/** Nobody keeps a job's result, so it moves whole: bytes, or a record of bytes. */
export function buffersOfResult(result: unknown): Transferable[] {
  const isRecord = typeof result === 'object' && result !== null && !(result instanceof Uint8Array);
  return buffersOf(isRecord ? Object.values(result) : [result]);
}

/** Others may look at the rest of a buffer that the bytes do not fill. */
function ownsBuffer(bytes: Uint8Array): bytes is Uint8Array<ArrayBuffer> {
  return bytes.buffer instanceof ArrayBuffer && bytes.byteLength === bytes.buffer.byteLength;
}
