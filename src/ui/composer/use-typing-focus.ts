/** After a click on a message, a reaction or a jump to a quote the focus is where nobody can write. What is typed then goes on here. */
import type { LexicalEditor } from 'lexical';
import { getConversationToCome } from '../../messaging/conversations/open-conversation';
import { useWindowKey } from '../kit/use-window-key';

/** They take signs, or lie over the conversation. */
const TAKERS = 'input, textarea, select, em-emoji-picker, [contenteditable="true"]';
const COVERS = '[role="menu"], [role="dialog"]';

export function useTypingFocus(editor: LexicalEditor, conversationId: string): void {
  useWindowKey(event => {
    const { key, target, ctrlKey, altKey, metaKey } = event;
    // A space presses the button that has the focus.
    const isSign = key.length === 1 && key !== ' ' && !ctrlKey && !altKey && !metaKey;
    // Whoever has just chosen another chat writes to that one, however long it takes to open.
    const isMeantForHere = (getConversationToCome() ?? conversationId) === conversationId;
    const isTaken = (target as Element).closest(TAKERS) || document.querySelector(COVERS);
    if (isSign && isMeantForHere && !isTaken) {
      editor.focus();
    }
  });
}
