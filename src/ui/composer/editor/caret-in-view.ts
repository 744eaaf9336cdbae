/** The editor scrolls by the window's pixels: in a zoomed page it falls short, and the line with the caret stays cut off. */
import type { LexicalEditor } from 'lexical';
import { getWindowZoom } from '../../kit/window-zoom';

/** Pixels between the caret and the edge of the field. */
const MARGIN = 10;

export const registerCaretInView = (editor: LexicalEditor): (() => void) =>
  editor.registerUpdateListener(({ dirtyElements, dirtyLeaves }) => {
    const field = editor.getRootElement();
    const caret = dirtyElements.size + dirtyLeaves.size > 0 && findCaret(field);
    if (!field || !caret) {
      // The browser follows a caret that only moves.
      return;
    }
    const { top, bottom } = field.getBoundingClientRect();
    const zoom = getWindowZoom();
    const above = (top - caret.top) / zoom + MARGIN;
    const below = (caret.bottom - bottom) / zoom + MARGIN;
    if (above > 0 || below > 0) {
      field.scrollTop += below > 0 ? below : -above;
    }
  });

function findCaret(field: Element | null): DOMRect | undefined {
  const selection = getSelection();
  const node = selection?.anchorNode;
  if (!node || !selection.isCollapsed || !field?.contains(node)) {
    return undefined;
  }
  const box = selection.getRangeAt(0).getBoundingClientRect();
  // In an empty line it has none.
  const line = node.childNodes[selection.anchorOffset] ?? node;
  return box.height === 0 && line instanceof Element ? line.getBoundingClientRect() : box;
}
