/** Fetches the files that received messages point to, and gives their plain content. */
import { fromBase64ToArray } from '../../core/encoding';
import { log } from '../../core/log';
import { getUnpaddedAttachment } from '../../core/padding';
import { callUtilsWorker } from '../../core/worker/bridge';
import { spare } from '../../core/worker/transfer';
import type { AttachmentRecord } from '../../data/message-record';
import { downloadFileFromFSv2 } from './file-server';
import type { AttachmentWithData } from './new-attachment';
import { attachmentsSurroundings, type RoomLocation } from './surroundings';

/** From the file server, the only one that a message may send us to. */
export async function downloadAttachment(
  attachment: AttachmentRecord,
): Promise<AttachmentWithData> {
  const { url = '', id, key, digest, size, isRaw } = attachment;
  if (new URL(url).origin !== new URL(attachmentsSurroundings.get().fileServer.url).origin) {
    log.warn(
      'downloadAttachment attachment is neither opengroup attachment nor fsv2... Dropping it ',
      url,
    );
    throw new Error('Attachment url is not opengroupv2 nor fileserver v2. Unsupported');
  }
  if (size === 0) {
    return withData(attachment, new Uint8Array());
  }
  log.info('Download v2 file server attachment', id ?? url);
  const blob = requireContent(await downloadFileFromFSv2(id ?? url), url);
  if (isRaw) {
    return withData(attachment, blob);
  }
  if (!key || !digest) {
    throw new Error('Attachment is not raw but we do not have a key to decode it');
  }
  if (!size) {
    throw new Error('Attachment expected size is 0');
  }
  const padded = await callUtilsWorker(
    'decryptAttachment',
    spare(blob),
    fromBase64ToArray(key),
    fromBase64ToArray(digest),
  );
  return withData(attachment, removePadding(padded, size));
}

/** From a room's server, where files lie unencrypted. */
export async function downloadAttachmentOpenGroupV2(
  attachment: AttachmentRecord,
  room: RoomLocation,
): Promise<AttachmentWithData> {
  const { id = '', url = '', size } = attachment;
  const { downloadFileOpenGroupV2 } = attachmentsSurroundings.get();
  const padded = requireContent(await downloadFileOpenGroupV2(id, room), url);
  return withData(attachment, size ? removePadding(padded, size) : padded);
}

/** What lies at a path of a room's server, such as the room's picture. */
export async function downloadDataFromOpenGroupV2(
  path: string,
  room: RoomLocation,
): Promise<Uint8Array> {
  const { downloadFileOpenGroupV2ByUrl } = attachmentsSurroundings.get();
  return requireContent(await downloadFileOpenGroupV2ByUrl(path, room), path);
}

function requireContent(content: Uint8Array | null | undefined, url: string): Uint8Array {
  if (!content?.length) {
    log.error('Failed to download attachment. Length is 0');
    throw new Error(`Failed to download attachment. Length is 0 for ${url}`);
  }
  return content;
}

function removePadding(padded: Uint8Array, size: number): Uint8Array {
  if (padded.length === size) {
    return padded;
  }
  const content = getUnpaddedAttachment(padded, size);
  if (!content) {
    throw new Error(
      `downloadAttachment: Size ${size} did not match downloaded attachment size ${padded.length}`,
    );
  }
  return content;
}

/** The secrets of the remote file have served. */
function withData(attachment: AttachmentRecord, data: Uint8Array): AttachmentWithData {
  const { key: _key, digest: _digest, ...record } = attachment;
  return { ...record, data };
}
