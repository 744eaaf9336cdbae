/** What actions call of calls. `connectMessaging` fills it. */
import { createHook } from '../../core/hook';

export interface ActionsSurroundings {
  readonly callRecipient: (contactId: string) => Promise<unknown>;
}

export const actionsSurroundings = createHook<ActionsSurroundings>('actions');
