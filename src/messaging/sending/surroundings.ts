/** What sending calls in the folders above its own. `connectMessaging` fills it. */
import { createHook } from '../../core/hook';
import type { NetworkServer } from '../../core/network-file';
import type { RoomLocation } from '../attachments/surroundings';
import type { RawMessage } from './raw-message';

export interface UnsignedRoomMessage {
  /** Milliseconds since the epoch: that of its sender, or once it is posted that of the server. */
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
  /**
   * Brings to the swarm what has to be there before the pending message is sealed: `finish` sends another one ahead of its
   * turn. Fails when the message must not leave.
   */
  readonly prepareMessage: (
    message: RawMessage,
    finish: (other: RawMessage) => Promise<void>,
  ) => Promise<void>;
  /**
   * Signs the message and posts it. Gives it as the room's server stored it, and fails when it could not be posted.
   * `isWanted` is asked each time before it leaves.
   */
  readonly postMessage: (
    message: UnsignedRoomMessage,
    room: RoomLocation,
    isWanted: () => Promise<boolean>,
  ) => Promise<PostedRoomMessage>;
  /**
   * A pending message is finished: stored on its swarm, or given up. Unlike a callback, this outlives a restart.
   */
  readonly handleMessageFinished: (message: RawMessage, isSent: boolean) => Promise<void>;
}

export const sendingSurroundings = createHook<SendingSurroundings>('sending');
