/** How messages travel between a window and the main process: one frame each, packed. */
import { Packr } from 'msgpackr';

/** Page to main process. The id is 0 when no reply is wanted. */
export type PageFrame = readonly [id: number, name: string, args: readonly unknown[]];

/** Main process to page: a push under the id 0, or the reply to a request. */
export type MainFrame =
  | readonly [id: 0, name: string, args: readonly unknown[]]
  | readonly [id: number, error: SentError | null, result: unknown];

export interface SentError {
  readonly name: string;
  readonly message: string;
  readonly code?: string;
}

/**
 * Byte arrays arrive as such, and null and undefined stay apart. Received bytes are copies, so that whoever keeps a
 * few of them doesn't keep the frame. Records would be read by generated code, which the content policy forbids.
 */
const packr = new Packr({ useRecords: false, copyBuffers: true });

export const packFrame = (frame: PageFrame | MainFrame): Uint8Array<ArrayBuffer> =>
  packr.pack(frame) as Uint8Array<ArrayBuffer>;

/** Bytes copied from one of Node's buffers would be buffers too, which turn into another JSON than byte arrays do. */
export const unpackFrame = <Frame extends PageFrame | MainFrame>(data: Uint8Array): Frame =>
  packr.unpack(new Uint8Array(data.buffer, data.byteOffset, data.byteLength));

/** Fails for what no page of ours sends. */
export function unpackPageFrame(data: Uint8Array): PageFrame {
  const frame = unpackFrame<PageFrame>(data);
  const [id, name, args] = frame;
  if (typeof id !== 'number' || typeof name !== 'string' || !Array.isArray(args)) {
    throw new TypeError('A message has an id, a name and arguments');
  }
  return frame;
}
