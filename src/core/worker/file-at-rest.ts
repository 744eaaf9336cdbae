/**
 * Attachment files on disk: one message of libsodium's secret stream (XChaCha20-Poly1305), tagged as the last, behind
 * the stream's header.
 */
import { concatUInt8Array } from '../concat-bytes';
import { log } from '../log';
import { getSodiumRenderer } from '../sodium';

export interface EncryptedFile {
  /** The file's whole content. */
  readonly encryptedBufferWithHeader: Uint8Array;
  readonly header: Uint8Array;
}

/** Gives nothing when it fails. */
export async function encryptAttachmentBuffer(
  key: Uint8Array,
  plaintext: Uint8Array,
): Promise<EncryptedFile | undefined> {
  try {
    const sodium = await getSodiumRenderer();
    const { state, header } = sodium.crypto_secretstream_xchacha20poly1305_init_push(key);
    const encrypted = sodium.crypto_secretstream_xchacha20poly1305_push(
      state,
      plaintext,
      null,
      sodium.crypto_secretstream_xchacha20poly1305_TAG_FINAL,
    );
    return { encryptedBufferWithHeader: concatUInt8Array(header, encrypted), header };
  } catch (error) {
    log.error('encryptAttachmentBuffer error: ', error);
    return undefined;
  }
}

/** Gives empty bytes for a file that does not decrypt. */
export async function decryptAttachmentBuffer(
  key: Uint8Array,
  file: Uint8Array,
): Promise<Uint8Array> {
  const sodium = await getSodiumRenderer();
  const headerLength = sodium.crypto_secretstream_xchacha20poly1305_HEADERBYTES;
  try {
    const state = sodium.crypto_secretstream_xchacha20poly1305_init_pull(
      file.subarray(0, headerLength),
      key,
    );
    const pulled = sodium.crypto_secretstream_xchacha20poly1305_pull(
      state,
      file.subarray(headerLength),
      null,
    );
    // A stream that goes on after this message was cut off, or is not one of our files.
    if (pulled && pulled.tag === sodium.crypto_secretstream_xchacha20poly1305_TAG_FINAL) {
      return pulled.message;
    }
  } catch (error) {
    log.error('Failed to load the file as an encrypted one', error);
  }
  return new Uint8Array();
}
