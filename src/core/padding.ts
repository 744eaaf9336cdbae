/** Paddings that hide how long a message or an attachment is. */
import { log } from './log';

const MESSAGE_BLOCK = 160;
const MARKER = 0x80;
const MIN_ATTACHMENT_LENGTH = 541;

/** The content, a marker byte, then zeros up to one byte less than a multiple of 160. */
export function addMessagePadding(content: Uint8Array): Uint8Array<ArrayBuffer> {
  const blocks = Math.ceil((content.length + 2) / MESSAGE_BLOCK);
  const padded = new Uint8Array(blocks * MESSAGE_BLOCK - 1);
  padded.set(content);
  padded[content.length] = MARKER;
  return padded;
}

/** Gives a view of the content. What was never padded comes back as it is. */
export function removeMessagePadding<T extends ArrayBufferLike>(
  padded: Uint8Array<T>,
): Uint8Array<T> {
  const last = padded.findLastIndex(byte => byte !== 0);
  if (last === -1) {
    throw new Error('Invalid padding');
  }
  return padded[last] === MARKER ? padded.subarray(0, last) : padded;
}

/** Zeros up to the next power of 1.05: few lengths, at most a twentieth more data. */
export function addAttachmentPadding(data: Uint8Array): Uint8Array<ArrayBuffer> {
  log.info('Adding attachment padding...');
  const exponent = Math.ceil(Math.log(data.length) / Math.log(1.05));
  const padded = new Uint8Array(Math.max(MIN_ATTACHMENT_LENGTH, Math.floor(1.05 ** exponent)));
  padded.set(data);
  return padded;
}

/** Gives nothing when the data is not longer than expected. */
export function getUnpaddedAttachment<T extends ArrayBufferLike>(
  data: Uint8Array<T>,
  unpaddedExpectedSize: number,
): Uint8Array<T> | undefined {
  return data.length > unpaddedExpectedSize ? data.subarray(0, unpaddedExpectedSize) : undefined;
}
