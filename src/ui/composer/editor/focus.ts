/** Whoever writes in another field, or answers a dialog, keeps the focus when a conversation opens. */
export const isFocusTaken = (): boolean =>
  Boolean(document.activeElement?.matches('input, textarea, [aria-modal], [aria-modal] *'));
