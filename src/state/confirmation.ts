/** Asks before what should not happen by a slip. */
import { type ConfirmModalProps, updateConfirmModal } from './modals';

/** Unless the question says otherwise, it closes on every answer once what follows has ended. */
export function askToConfirm(question: ConfirmModalProps): void {
  globalThis.inboxStore?.dispatch(
    updateConfirmModal({ onClickClose: closeConfirmation, ...question }),
  );
}

export function closeConfirmation(): void {
  globalThis.inboxStore?.dispatch(updateConfirmModal(null));
}
