/** After a click on a message, a reaction or a jump to a quote the focus is where nobody can write. What is typed then goes on here. */
import type { LexicalEditor } from 'lexical';
import { useWindowKey } from '../kit/use-window-key';

/** They take signs, or lie over the conversation. */
const TAKERS = 'input, textarea, select, em-emoji-picker, [contenteditable="true"]';
const COVERS = '[role="menu"], [role="dialog"]';

export function useTypingFocus(editor: LexicalEditor): void {
  useWindowKey(event => {
    const { key, target, ctrlKey, altKey, metaKey } = event;
    // A space presses the button that has the focus.
    const isSign = key.length === 1 && key !== ' ' && !ctrlKey && !altKey && !metaKey;
    if (isSign && !(target as Element).closest(TAKERS) && !document.querySelector(COVERS)) {
      editor.focus();
    }
  });
}
