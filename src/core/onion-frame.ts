/**
 * The unit of every onion layer: a ciphertext's length in four little-endian bytes, the ciphertext, and a JSON text that
 * fills the rest.
 */

export const FRAME_HEADER_LENGTH = 4;

export function encodeCiphertextPlusJson(ciphertext: Uint8Array, record: object): Uint8Array {
  const json = new TextEncoder().encode(JSON.stringify(record));
  const frame = new Uint8Array(FRAME_HEADER_LENGTH + ciphertext.length + json.length);
  return writeFrame(frame, [ciphertext], json);
}

/** Writes a frame to the start of `target`, its ciphertext from parts, and gives the bytes that it takes there. */
export function writeFrame(
  target: Uint8Array,
  ciphertextParts: readonly Uint8Array[],
  json: Uint8Array,
): Uint8Array {
  let end = FRAME_HEADER_LENGTH;
  for (const part of ciphertextParts) {
    target.set(part, end);
    end += part.length;
  }
  new DataView(target.buffer, target.byteOffset).setUint32(0, end - FRAME_HEADER_LENGTH, true);
  target.set(json, end);
  return target.subarray(0, end + json.length);
}
