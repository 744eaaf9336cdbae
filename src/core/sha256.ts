/** SHA-256 of a text or of bytes, in base64. */
import { sha256 as hash } from '@noble/hashes/sha2.js';
import { fromUInt8ArrayToBase64 } from './encoding';

export function sha256(input: string | Uint8Array): string {
  const bytes = typeof input === 'string' ? new TextEncoder().encode(input) : input;
  return fromUInt8ArrayToBase64(hash(bytes));
}
