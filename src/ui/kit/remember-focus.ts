/** Finds the way back to where the focus is now, also when that row of a list has gone meanwhile. */
const LISTS = 'ul, [role="log"], [role="group"]';
const REACHABLE = 'button, [tabindex="0"]';

export function rememberFocus(): () => void {
  const element = document.activeElement;
  const list = element?.closest(LISTS);
  const place = [...(list?.children ?? [])].findIndex(row => row.contains(element));
  return () => {
    if (element instanceof HTMLElement && element.isConnected) {
      // It may stand half out of view, where the user has just pressed it.
      element.focus({ preventScroll: true });
    } else if (list?.isConnected && place >= 0) {
      findNearest([...list.children], place)?.focus({ preventScroll: true });
    }
  };
}

/** What has moved up to the place or follows there, else what stands before it. */
function findNearest(rows: readonly Element[], place: number): HTMLElement | undefined {
  return [...rows.slice(place), ...rows.slice(0, place).reverse()]
    .map(row => (row.matches(REACHABLE) ? row : row.querySelector(REACHABLE)))
    .find(found => found instanceof HTMLElement);
}
