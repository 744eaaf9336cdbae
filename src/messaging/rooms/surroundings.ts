/** What rooms need from around them. `connectMessaging` fills it. */
import { createHook } from '../../core/hook';
import type { NetworkServer } from '../../core/network-file';

export interface RoomsSurroundings {
  /** Offers its rooms to everybody. */
  readonly defaultServer: NetworkServer;
}

export const roomsSurroundings = createHook<RoomsSurroundings>('rooms');
