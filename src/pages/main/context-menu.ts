/** The browser's context menu is of use only where there is something to edit, to open or to copy. */
export function allowsContextMenu(event: MouseEvent): boolean {
  const isOnField =
    event.target instanceof Element &&
    event.target.closest('textarea, input, [contenteditable="true"], a') !== null;
  return isOnField || getSelection()?.toString() !== '';
}
