/** Stands in for `Buffer.from(text, 'binary')` in a page. Each character is a byte. */
export const bytesOfText = text => Uint8Array.from(text, character => character.charCodeAt(0));
