/** SHA-256 as text, and the joining of byte arrays. */
import { sha256 as hash } from '@noble/hashes/sha2.js';
import { encode, fromUInt8ArrayToBase64 } from './encoding';

/** In base64. */
export function sha256(input: string | Uint8Array): string {
  const bytes = typeof input === 'string' ? new Uint8Array(encode(input, 'utf8')) : input;
  return fromUInt8ArrayToBase64(hash(bytes));
}

export function concatUInt8Array(...parts: readonly Uint8Array[]): Uint8Array<ArrayBuffer> {
  const joined = new Uint8Array(parts.reduce((length, part) => length + part.length, 0));
  let offset = 0;
  for (const part of parts) {
    joined.set(part, offset);
    offset += part.length;
  }
  return joined;
}
