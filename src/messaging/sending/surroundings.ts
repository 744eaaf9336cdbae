/** What sending calls in the folders above its own. `connectMessaging` fills it. */
import { createHook } from '../../core/hook';
import type { NetworkServer } from '../../core/network-file';
import type { RoomLocation } from '../attachments/surroundings';
import type { RawMessage } from './raw-message';

export interface UnsignedRoomMessage {
  /** Milliseconds since the epoch, by our own clock. */
  readonly sentTimestamp: number;
  readonly sender: string;
  /** The padded `Content`. */
  readonly base64EncodedData: string;
}

export interface PostedRoomMessage {
  readonly serverId?: number;
  readonly sentTimestamp?: number;
}

export interface SendingSurroundings {
  readonly pushServer: NetworkServer;
  /** Signs the message and posts it. Gives it as the room's server stored it. */
  readonly postMessage: (
    message: UnsignedRoomMessage,
    room: RoomLocation,
  ) => Promise<PostedRoomMessage>;
  /**
   * A pending message is finished: stored on its swarm, or given up. Unlike a callback, this outlives a restart.
   */
  readonly handleMessageFinished: (message: RawMessage, isSent: boolean) => Promise<void>;
}

export const sendingSurroundings = createHook<SendingSurroundings>('sending');
