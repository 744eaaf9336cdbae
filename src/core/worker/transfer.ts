/** Byte arrays change threads by transfer, which takes no time, wherever nobody needs them on this side again. */

const spared = new WeakSet<Uint8Array>();

/** Says of a job's argument that the caller will not touch it again. Its bytes are gone once the job is posted. */
export function spare(bytes: Uint8Array): Uint8Array {
  spared.add(bytes);
  return bytes;
}

export function sparedBuffers(args: readonly unknown[]): ArrayBuffer[] {
  return buffersOf(args.filter(arg => arg instanceof Uint8Array && spared.has(arg)));
}

/** The buffers of a job's result: bytes, or a record of bytes. */
export function resultBuffers(result: unknown): ArrayBuffer[] {
  const isRecord = typeof result === 'object' && result !== null && !(result instanceof Uint8Array);
  return buffersOf(isRecord ? Object.values(result) : [result]);
}

/** A view of a part leaves its buffer where it is: others may look at the rest. */
function buffersOf(values: readonly unknown[]): ArrayBuffer[] {
  return values.flatMap(value =>
    value instanceof Uint8Array &&
    value.buffer instanceof ArrayBuffer &&
    value.byteLength === value.buffer.byteLength
      ? [value.buffer]
      : [],
  );
}
