/** Asks before what should not happen by a slip. */
import { type ConfirmModalProps, updateConfirmModal } from './modals';

/**
 * Unless the question says otherwise, it closes on every answer once what follows has ended. One that nobody asked for
 * waits until the user has answered the one that they read.
 */
export function askToConfirm(question: ConfirmModalProps): void {
  const store = globalThis.inboxStore;
  const isAnotherOpen = () => Boolean(store?.getState().modals.confirmModal);
  if (question.isUnasked && isAnotherOpen()) {
    const stopWaiting = store?.subscribe(() => {
      if (!isAnotherOpen()) {
        stopWaiting?.();
        askToConfirm(question);
      }
    });
    return;
  }
  store?.dispatch(updateConfirmModal({ onClickClose: closeConfirmation, ...question }));
}

export function closeConfirmation(): void {
  globalThis.inboxStore?.dispatch(updateConfirmModal(null));
}
