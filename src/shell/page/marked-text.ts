/** Most of a page can't be marked. What can be outside of fields still behaves as users know it from elsewhere. */
export function tendMarkedText(): void {
  // A click beside it takes the mark away: the browser does so only where something else can be marked.
  let pressed: EventTarget | null = null;
  addEventListener('mousedown', ({ target, defaultPrevented }) => {
    // Menus keep the mark for what they do with it.
    pressed = defaultPrevented ? null : target;
  });
  addEventListener('click', ({ target }) => {
    const selection = getSelection();
    // Nor may a field lose its caret, which the same click may have led there.
    const hasMark =
      selection?.isCollapsed === false && !selection.anchorNode?.parentElement?.isContentEditable;
    // Who marks up to the ground beside a text has pressed the button elsewhere.
    if (hasMark && target === pressed && isGround(target as Element)) {
      selection.empty();
    }
  });

  // "Select all" reaches beyond the texts that show as marked: the browser would drag a picture of the whole window.
  addEventListener('dragstart', ({ target }) => {
    const selection = getSelection();
    if (target instanceof Text && selection?.anchorNode && selection.focusNode) {
      const { anchorNode, anchorOffset, focusNode, focusOffset } = selection;
      selection.setBaseAndExtent(anchorNode, anchorOffset, focusNode, focusOffset);
    }
  });
}

const isGround = (element: Element) => getComputedStyle(element).userSelect === 'none';
