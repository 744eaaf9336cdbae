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

export type Encoding = 'utf8' | 'hex' | 'base64' | 'binary';

const HEX_DIGITS = Uint8Array.from('0123456789abcdef', digit => digit.charCodeAt(0));

const utf8Encoder = new TextEncoder();
const utf8Decoder = new TextDecoder('utf-8', { ignoreBOM: true });

export function encode(text: string, encoding: Encoding): ArrayBuffer {
  return toBytes(text, encoding).buffer;
}

export function decode(data: ArrayBuffer | Uint8Array, encoding: Encoding): string {
  const bytes = data instanceof Uint8Array ? data : new Uint8Array(data);
  switch (encoding) {
    case 'utf8':
      return utf8Decoder.decode(bytes);
    case 'hex':
      return bytesToHex(bytes);
    case 'base64':
      return bytesToBase64(bytes);
    case 'binary':
      return bytesToBinary(bytes);
  }
}

export const toHex = (data: ArrayBuffer | Uint8Array): string => decode(data, 'hex');
export const fromHex = (hex: string): ArrayBuffer => encode(hex, 'hex');
export const fromHexToArray = (hex: string): Uint8Array<ArrayBuffer> => toBytes(hex, 'hex');

export const fromBase64ToArrayBuffer = (base64: string): ArrayBuffer => encode(base64, 'base64');
export const fromBase64ToArray = (base64: string): Uint8Array<ArrayBuffer> =>
  toBytes(base64, 'base64');
export const fromArrayBufferToBase64 = (data: ArrayBuffer | Uint8Array): string =>
  decode(data, 'base64');
export const fromUInt8ArrayToBase64 = fromArrayBufferToBase64;

export function stringToUint8Array(string: string): Uint8Array<ArrayBuffer> {
  if (typeof string !== 'string') {
    throw new TypeError("'string' must be a string");
  }
  return toBytes(string, 'binary');
}

export const stringToArrayBuffer = (string: string): ArrayBuffer =>
  stringToUint8Array(string).buffer;

/** Keeps ASCII letters and digits only. */
export const sanitizeMivraUsername = (name: string): string => name.replace(/[^a-zA-Z0-9]/g, '');

/** The result covers its whole buffer. */
function toBytes(text: string, encoding: Encoding): Uint8Array<ArrayBuffer> {
  switch (encoding) {
    case 'utf8':
      return utf8Encoder.encode(text);
    case 'hex':
      return hexToBytes(text);
    case 'base64':
      return base64ToBytes(text);
    case 'binary':
      return binaryToBytes(text);
  }
}

/** Stops at the first pair that is not two hex digits. */
function hexToBytes(hex: string): Uint8Array<ArrayBuffer> {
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

function bytesToHex(bytes: Uint8Array): string {
  const text = new Uint8Array(bytes.length * 2);
  for (let i = 0; i < bytes.length; i += 1) {
    const byte = bytes[i] as number;
    text[2 * i] = HEX_DIGITS[byte >> 4] as number;
    text[2 * i + 1] = HEX_DIGITS[byte & 15] as number;
  }
  return utf8Decoder.decode(text);
}

function base64ToBytes(base64: string): Uint8Array<ArrayBuffer> {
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

function bytesToBase64(bytes: Uint8Array): string {
  return bytes.toBase64?.() ?? btoa(bytesToBinary(bytes));
}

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
