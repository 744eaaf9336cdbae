/**
 * The unit of every onion layer: a ciphertext's length in four little-endian bytes, the ciphertext, and a JSON text that
 * fills the rest. The innermost has a storage node's request in place of the ciphertext.
 */

export const FRAME_HEADER_LENGTH = 4;

const encoder = new TextEncoder();

export function encodeCiphertextPlusJson(ciphertext: Uint8Array, record: object): Uint8Array {
  const json = encoder.encode(JSON.stringify(record));
  const frame = new Uint8Array(FRAME_HEADER_LENGTH + ciphertext.length + json.length);
  return writeFrame(frame, [ciphertext], json);
}

export function encodeTextPlusJson(text: string, record: object): Uint8Array {
  const json = encoder.encode(JSON.stringify(record));
  const frame = new Uint8Array(FRAME_HEADER_LENGTH + text.length + json.length);
  const place = frame.subarray(FRAME_HEADER_LENGTH, FRAME_HEADER_LENGTH + text.length);
  // A large request is base64 and fits, which saves a copy. Other characters take more than a byte.
  return encoder.encodeInto(text, place).read === text.length
    ? completeFrame(frame, text.length, json)
    : encodeCiphertextPlusJson(encoder.encode(text), record);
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
  return completeFrame(target, end - FRAME_HEADER_LENGTH, json);
}

/** Puts length and JSON text around a ciphertext that is in its place already. */
function completeFrame(target: Uint8Array, ciphertextLength: number, json: Uint8Array): Uint8Array {
  const end = FRAME_HEADER_LENGTH + ciphertextLength;
  new DataView(target.buffer, target.byteOffset).setUint32(0, ciphertextLength, true);
  target.set(json, end);
  return target.subarray(0, end + json.length);
}
