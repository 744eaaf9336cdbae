/** What files need from around them. `connectMessaging` fills it. */
import { createHook } from '../../core/hook';
import type { NetworkServer } from '../../core/network-file';

export interface RoomLocation {
  readonly serverUrl: string;
  readonly roomId: string;
}

/** A file as a server keeps it. */
export interface RemoteFile {
  readonly fileId: string;
  readonly fileUrl: string;
}

export interface AttachmentsSurroundings {
  readonly fileServer: NetworkServer;
  /** The files of rooms lie on the room's own server, unencrypted. These give nothing when the server refuses. */
  readonly uploadFileOpenGroupV2: (
    content: Uint8Array,
    room: RoomLocation,
  ) => Promise<RemoteFile | null | undefined>;
  readonly downloadFileOpenGroupV2: (
    fileId: string,
    room: RoomLocation,
  ) => Promise<Uint8Array | null | undefined>;
  readonly downloadFileOpenGroupV2ByUrl: (
    path: string,
    room: RoomLocation,
  ) => Promise<Uint8Array | null | undefined>;
}

export const attachmentsSurroundings = createHook<AttachmentsSurroundings>('attachments');
