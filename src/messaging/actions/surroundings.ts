/** What actions call of the servers of rooms, and of calls. `connectMessaging` fills it. */
import { createHook } from '../../core/hook';
import type { RoomLocation } from '../attachments/surroundings';

export interface ActionsSurroundings {
  /** Gives false unless the room's server has deleted them all. */
  readonly deleteMessageByServerIds: (
    serverIds: readonly number[],
    room: RoomLocation,
  ) => Promise<boolean>;
  /** Opens the room's conversation in the end. Never fails. */
  readonly joinOpenGroupV2WithUIEvents: (
    completeUrl: string,
    showToasts: boolean,
    fromConfigMessage: boolean,
  ) => Promise<unknown>;
  readonly callRecipient: (contactId: string) => Promise<unknown>;
}

export const actionsSurroundings = createHook<ActionsSurroundings>('actions');
