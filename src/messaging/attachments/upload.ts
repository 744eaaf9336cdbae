/**
 * Puts the files of a message on a server: those for a room on the room's own, as they are, all others on the file
 * server, encrypted. The message then carries pointers to them.
 */
import { log } from '../../core/log';
import { fewAtATime } from '../../core/promises';
import type { OstrelService } from '../../core/schema';
import { callUtilsWorker } from '../../core/worker/bridge';
import { spare } from '../../core/worker/transfer';
import type {
  AttachmentRecord,
  LinkPreviewRecord,
  QuotedAttachmentRecord,
  QuoteRecord,
} from '../../data/message-record';
import { uploadFileToFsV2, waitForFileServer } from './file-server';
import type { AttachmentWithData } from './new-attachment';
import { loadAttachmentData } from './stored-files';
import { attachmentsSurroundings, type RoomLocation } from './surroundings';

/** The server may have come back while the first one failed. */
const ATTEMPTS = 2;

export type UploadPointer = OstrelService.AttachmentPointer.Properties;

/** What a message has in files on this device. */
export interface MessageFiles {
  readonly attachments: readonly AttachmentRecord[];
  readonly preview: readonly LinkPreviewRecord[];
  readonly quote: QuoteRecord | undefined;
}

/** What they became on a server. */
export interface UploadedFiles {
  readonly attachments: readonly UploadPointer[];
  readonly preview: readonly UploadedPreview[];
  readonly quote: UploadedQuote | undefined;
}

export interface UploadedPreview extends Omit<LinkPreviewRecord, 'image'> {
  readonly image?: UploadPointer | null;
}

export interface UploadedQuote extends Omit<QuoteRecord, 'attachments' | 'id'> {
  /** When the quoted message was sent. */
  readonly id: number | string;
  readonly attachments?: readonly (Omit<QuotedAttachmentRecord, 'thumbnail'> & {
    readonly thumbnail?: UploadPointer | null;
  })[];
}

/** Of each message. Thirty photos together would take more than a gigabyte of memory. */
const MOST_AT_ONCE = 3;

/** One that fails fails them all: nobody wants half a message. */
export async function uploadFiles(
  { attachments, preview, quote }: MessageFiles,
  room: RoomLocation | undefined,
): Promise<UploadedFiles> {
  const upload = (file: AttachmentWithData, shouldPad = false) =>
    room ? uploadToRoom(file, room) : uploadToFileServer(file, shouldPad);
  const inTurn = fewAtATime(MOST_AT_ONCE);
  const [pointers, previews, quoted] = await Promise.all([
    Promise.all(
      attachments.map(file => inTurn(async () => upload(await loadAttachmentData(file), true))),
    ),
    Promise.all(
      // Rooms take no preview without a picture.
      preview
        .filter(({ image }) => image || !room)
        .map(async link => ({
          ...link,
          image: link.image && (await upload(await loadAttachmentData(link.image))),
        })),
    ),
    Promise.all(
      (quote?.attachments ?? []).map(async file => ({
        ...file,
        thumbnail: await uploadThumbnail(file, upload),
      })),
    ),
  ]);
  return {
    attachments: pointers,
    preview: previews,
    quote: quote && { ...quote, attachments: quoted },
  };
}

/** It may be gone, together with the quoted message, also while this waits: the reply goes without it. */
async function uploadThumbnail(
  { thumbnail }: QuotedAttachmentRecord,
  upload: (file: AttachmentWithData) => Promise<UploadPointer>,
): Promise<UploadPointer | undefined> {
  if (!thumbnail?.path) {
    return undefined;
  }
  try {
    const loaded = await loadAttachmentData(thumbnail);
    return loaded.data.length > 0 ? await upload(loaded) : undefined;
  } catch (error) {
    log.warn('A reply goes without the thumbnail that it quotes:', error);
    return undefined;
  }
}

/**
 * While there is no way to the server, the file waits, as texts do. What fails although small questions are answered is
 * too much for the line, or refused.
 */
export async function uploadToFileServer(
  file: AttachmentWithData,
  shouldPad: boolean,
): Promise<UploadPointer> {
  for (let failures = 0; failures < ATTEMPTS; ) {
    const { key, digest, ciphertext } = await callUtilsWorker(
      'sealAttachment',
      spare(file.data),
      shouldPad,
    );
    const remote = await uploadFileToFsV2(ciphertext).catch(error =>
      log.warn('A file is not on the file server yet:', error),
    );
    if (remote) {
      return { ...describe(file), key, digest, id: remote.fileId, url: remote.fileUrl };
    }
    failures += (await waitForFileServer()) ? 0 : 1;
    // Its message may have been deleted, and the file with it: then it goes nowhere any more.
    file = await loadAttachmentData(file);
  }
  // The log keeps it, and nobody shall read there what our files are called.
  throw new Error('upload to file server v2 failed');
}

async function uploadToRoom(file: AttachmentWithData, room: RoomLocation): Promise<UploadPointer> {
  const remote = await attachmentsSurroundings.get().uploadFileOpenGroupV2(file.data, room);
  if (!remote) {
    throw new Error('upload to fileopengroupv2 failed');
  }
  return { ...describe(file), id: remote.fileId, url: remote.fileUrl };
}

const describe = ({ contentType, size, fileName, flags, caption }: AttachmentRecord) => ({
  contentType: contentType || undefined,
  size,
  fileName: fileName ?? undefined,
  flags,
  caption,
});
