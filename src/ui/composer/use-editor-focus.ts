/** When the text field takes the focus by itself. */
import type { LexicalEditor } from 'lexical';
import { useEffect } from 'react';
import { useSelector } from 'react-redux';
import { getConversationToCome } from '../../messaging/conversations/open-conversation';
import { getHasOngoingCallWithFocusedConvo } from '../../state/calls';
import { isEngaged } from '../kit/is-engaged';
import { useWindowKey } from '../kit/use-window-key';

interface Occasions {
  readonly quotedId: string | undefined;
  readonly stagedCount: number;
  readonly isRecording: boolean;
}

export function useEditorFocus(
  editor: LexicalEditor,
  conversationId: string,
  { quotedId, stagedCount, isRecording }: Occasions,
): void {
  // Whoever opens a conversation, quotes or stages something wants to write, and whoever has recorded something.
  // biome-ignore lint/correctness/useExhaustiveDependencies: they call for the focus
  useEffect(() => {
    // Files may take a while.
    if (!isRecording && !isEngaged()) {
      editor.focus();
    }
  }, [editor, quotedId, stagedCount, isRecording]);

  useTypingFocus(editor, conversationId);

  const isTalking = useSelector(getHasOngoingCallWithFocusedConvo);
  useEffect(() => {
    // The button that ended a call goes with it.
    if (!isTalking && document.activeElement === document.body) {
      editor.focus();
    }
  }, [editor, isTalking]);
}

/** They take signs, or lie over the conversation. */
const TAKERS = 'input, textarea, select, em-emoji-picker, [contenteditable="true"]';
const COVERS = '[role="menu"], [role="dialog"]';

/** After a click on a message, a reaction or a jump to a quote the focus is where nobody can write. What is typed then goes on here. */
function useTypingFocus(editor: LexicalEditor, conversationId: string): void {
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
