/** Conversions between texts and bytes. Every result is a copy of its own; large data goes through the worker. */

declare global {
  /** Many times faster than any code of ours. Node.js and older browsers lack them. */
  interface Uint8Array {
    toBase64?(): string;
  }
  interface Uint8ArrayConstructor {
    fromBase64?(base64: string): Uint8Array<ArrayBuffer>;
  }
}

const HEX_DIGITS = Uint8Array.from('0123456789abcdef', digit => digit.charCodeAt(0));

/** Stops at the first pair that is not two hex digits. */
export function fromHexToArray(hex: string): Uint8Array<ArrayBuffer> {
  if (hex.length % 2 !== 0) {
    throw new Error('Illegal str: Length not a multiple of 2');
  }
  const bytes = new Uint8Array(hex.length / 2);
  for (let i = 0; i < bytes.length; i += 1) {
    const high = hexDigitValue(hex.charCodeAt(2 * i));
    const low = hexDigitValue(hex.charCodeAt(2 * i + 1));
    if (high < 0 || low < 0) {
      return bytes.slice(0, i);
    }
    bytes[i] = (high << 4) | low;
  }
  return bytes;
}

function hexDigitValue(code: number): number {
  if (code >= 48 && code <= 57) {
    return code - 48;
  }
  const lowerCase = code | 32;
  return lowerCase >= 97 && lowerCase <= 102 ? lowerCase - 87 : -1;
}

export function toHex(data: ArrayBuffer | Uint8Array): string {
  const bytes = data instanceof Uint8Array ? data : new Uint8Array(data);
  const text = new Uint8Array(bytes.length * 2);
  for (let i = 0; i < bytes.length; i += 1) {
    const byte = bytes[i] as number;
    text[2 * i] = HEX_DIGITS[byte >> 4] as number;
    text[2 * i + 1] = HEX_DIGITS[byte & 15] as number;
  }
  return new TextDecoder().decode(text);
}

export function fromBase64ToArray(base64: string): Uint8Array<ArrayBuffer> {
  try {
    const bytes = Uint8Array.fromBase64?.(base64);
    if (bytes) {
      return bytes;
    }
  } catch {
    // It takes well-formed texts only.
  }
  return readOddBase64(base64);
}

/**
 * Skips white space and ends at the first "=". The URL-safe "-" and "_" count as "+" and "/", and what is no digit at
 * all as a zero, so that the rest keeps its place.
 */
function readOddBase64(base64: string): Uint8Array<ArrayBuffer> {
  const digits = base64
    .replace(/=.*/s, '')
    .replace(/\s+/g, '')
    .replaceAll('-', '+')
    .replaceAll('_', '/')
    .replace(/[^A-Za-z0-9+/]/g, 'A');
  // A last digit alone is less than a byte.
  return binaryToBytes(atob(digits.length % 4 === 1 ? digits.slice(0, -1) : digits));
}

export function fromUInt8ArrayToBase64(bytes: Uint8Array): string {
  return bytes.toBase64?.() ?? btoa(bytesToBinary(bytes));
}

/** Keeps ASCII letters and digits only. */
export const sanitizeMivraUsername = (name: string): string => name.replace(/[^a-zA-Z0-9]/g, '');

function binaryToBytes(text: string): Uint8Array<ArrayBuffer> {
  const bytes = new Uint8Array(text.length);
  for (let i = 0; i < text.length; i += 1) {
    bytes[i] = text.charCodeAt(i);
  }
  return bytes;
}

function bytesToBinary(bytes: Uint8Array): string {
  // In pieces: each byte is an argument of the call.
  const PIECE = 8192;
  let text = '';
  for (let i = 0; i < bytes.length; i += PIECE) {
    text += String.fromCharCode(...bytes.subarray(i, i + PIECE));
  }
  return text;
}
