/** Keeps a conversation's draft beside what its editor shows, both ways. */
import {
  $createParagraphNode,
  $getRoot,
  $insertNodes,
  $setSelection,
  CLEAR_HISTORY_COMMAND,
  type LexicalEditor,
  mergeRegister,
} from 'lexical';
import { getConversationController } from '../../../messaging/conversations/controller';
import {
  getDraftForConversation,
  subscribeToDrafts,
  updateDraftForConversation,
} from '../../../state/drafts';
import { splitMentions } from './mention-form';
import { $createMentionNode } from './nodes';
import { $insertPlainText } from './plain-text';
import { serializeEditor } from './serialize';

/** Marks what the user didn't write just now. */
const RESTORED = 'restored';

export function registerDraft(editor: LexicalEditor, conversationKey: string): () => void {
  let shown: string | undefined;
  function show() {
    const draft = getDraftForConversation(conversationKey);
    if (draft !== shown) {
      shown = draft;
      updateEditorFromDraft(editor, draft);
    }
  }
  const unregister = mergeRegister(
    subscribeToDrafts(show),
    editor.registerUpdateListener(({ editorState, tags }) => {
      const draft = editorState.read(serializeEditor);
      if (draft === shown) {
        return;
      }
      shown = draft;
      updateDraftForConversation({ conversationKey, draft });
      if (!tags.has(RESTORED)) {
        getConversationController().get(conversationKey)?.throttledBumpTyping();
      }
    }),
  );
  show();
  return unregister;
}

/** Lists and blocks come back as the text that they are sent as. */
function updateEditorFromDraft(editor: LexicalEditor, draft: string): void {
  editor.dispatchCommand(CLEAR_HISTORY_COMMAND, undefined);
  editor.update(
    () => {
      // The old selection would give its formats on to what is typed next.
      $setSelection(null);
      $getRoot().clear().append($createParagraphNode()).selectEnd();
      // The last paragraph ends with a line feed, too.
      for (const piece of splitMentions(draft.replace(/\n$/, ''))) {
        if (typeof piece === 'string') {
          $insertPlainText(piece);
        } else {
          $insertNodes([$createMentionNode(piece)]);
        }
      }
      // The focus goes where the caret is, and what is typed into a dialog would go on here.
      if (document.activeElement?.matches('[aria-modal] *')) {
        $setSelection(null);
      }
    },
    // At once: a moment later it would take the focus from a field that opens beside the conversation.
    { tag: RESTORED, discrete: true },
  );
}
