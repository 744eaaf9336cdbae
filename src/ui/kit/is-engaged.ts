/** Whoever writes in a field or answers a dialog keeps the focus, whatever calls for it meanwhile. */
const ENGAGING = 'input, textarea, [contenteditable="true"], [aria-modal], [aria-modal] *';

export const isEngaged = (): boolean => Boolean(document.activeElement?.matches(ENGAGING));
