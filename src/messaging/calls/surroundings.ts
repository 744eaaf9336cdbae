/** What calls need from around them. `connectMessaging` fills it. */
import { createHook } from '../../core/hook';
import type { NetworkFile } from '../../core/network-file';

export interface CallsSurroundings {
  /** Carry the media where the two sides cannot reach each other. */
  readonly iceServers: NetworkFile['iceServers'];
}

export const callsSurroundings = createHook<CallsSurroundings>('calls');
