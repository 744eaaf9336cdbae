/** What actions call of the servers for files and rooms, of pictures, and of calls. `connectMessaging` fills it. */
import { createHook } from '../../core/hook';
import type { AttachmentRecord } from '../../data/message-record';
import type { PropsForAttachment } from '../../state/message-props';
import type { RoomLocation } from '../conversations/surroundings';

export interface ActionsSurroundings {
  /** Gives false unless the room's server has deleted them all. */
  readonly deleteMessageByServerIds: (
    serverIds: readonly number[],
    room: RoomLocation,
  ) => Promise<boolean>;
  /** Gives nothing when the file server did not take the file. */
  readonly uploadFileToFsV2: (
    content: Uint8Array,
  ) => Promise<{ readonly fileUrl: string } | null | undefined>;
  /** Keeps a file, encrypted, on this device. */
  readonly processNewAttachment: (file: {
    readonly data: Uint8Array;
    readonly contentType: string;
  }) => Promise<AttachmentRecord>;
  readonly pictures: PictureTools;
  /** Lets the user choose where the file goes. */
  readonly saveAttachmentToDisk: (file: {
    readonly attachment: PropsForAttachment;
    readonly messageTimestamp: number;
    readonly messageSender: string;
    readonly conversationId: string;
  }) => Promise<void>;
  readonly callRecipient: (contactId: string) => Promise<unknown>;
}

export interface PictureTools {
  /** Gives the file as it would be sent; fails when a picture cannot be made small enough. */
  readonly autoScale: (file: {
    readonly blob: Blob;
    readonly contentType: string;
  }) => Promise<{ readonly blob: Blob }>;
  /** A small square, upright. */
  readonly makeImageThumbnailBuffer: (picture: {
    readonly objectUrl: string;
    readonly contentType: string;
  }) => Promise<ArrayBuffer>;
  /** The first frame, as a PNG. */
  readonly makeVideoScreenshot: (video: { readonly objectUrl: string }) => Promise<Blob>;
}

export const actionsSurroundings = createHook<ActionsSurroundings>('actions');
