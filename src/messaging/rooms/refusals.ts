/** Why a room takes nothing from the user, as far as the status of its server's answer tells. */
import type { TranslationKey } from '../../core/page-globals';
import { isOnline } from '../../network/status-view';
import { ToastUtils } from '../../state/toasts';

/** A server that was set up anew gives no answer: it has another key then, and cannot read what we ask. */
const REASONS: ReadonlyMap<unknown, TranslationKey> = new Map([
  [undefined, 'roomIsSilent'],
  [403, 'bannedFromRoom'],
  [404, 'roomIsGone'],
]);

/** Its text is for the user. */
export class RoomRefusalError extends Error {
  constructor(private readonly reason: TranslationKey) {
    super(i18n(reason));
  }

  show(): void {
    // Without a way to any server, silence speaks against none.
    if (this.reason !== 'roomIsSilent' || isOnline()) {
      ToastUtils.pushToastError(this.reason, this.message);
    }
  }
}

export function findRefusal(status: unknown): RoomRefusalError | undefined {
  const reason = REASONS.get(status);
  return reason && new RoomRefusalError(reason);
}
