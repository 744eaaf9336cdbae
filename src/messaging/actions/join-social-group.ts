/** The user wants into a social group, by an address or from the list that everybody gets. */
import { log } from '../../core/log';
import { openGroupV2CompleteURLRegex } from '../../core/room-id';
import type { JoinableRoomRecord } from '../../state/default-rooms';
import { ToastUtils } from '../../state/toasts';
import { joinOpenGroupV2WithUIEvents } from '../rooms/join-room';

/** Gives whether the room's conversation is open now. */
export async function joinSocialGroup(typed: string): Promise<boolean> {
  const address = typed.trim();
  if (!openGroupV2CompleteURLRegex.test(address)) {
    log.warn('Invalid opengroupv2 url');
    ToastUtils.pushToastError('invalidSocialGroupUrl', i18n('invalidSocialGroupUrl'));
    return false;
  }
  return joinOpenGroupV2WithUIEvents(address);
}

/** Tells when the attempt begins, which it does not in a room that we are in. */
export async function joinDefaultRoom(
  { completeUrl }: JoinableRoomRecord,
  uiCallback: () => void,
): Promise<void> {
  await joinOpenGroupV2WithUIEvents(completeUrl, uiCallback);
}
