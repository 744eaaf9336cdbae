/** Puts emoji into the text, where the caret stands. */
import {
  $getSelection,
  $isRangeSelection,
  type LexicalEditor,
  SKIP_DOM_SELECTION_TAG,
} from 'lexical';
import { useEffect, useRef, useState } from 'react';
import { styled } from 'styled-components';
import { MivraEmojiPanel } from '../kit/emoji-panel/MivraEmojiPanel';
import { isEscape } from '../kit/use-window-key';
import { ToggleEmojiButton } from './CompositionButtons';

/** Two clicks that come closer together are one. */
const DOUBLE_CLICK_MS = 100;

export function EmojiButton({ editor }: { readonly editor: LexicalEditor }) {
  const [isOpen, setIsOpen] = useState(false);
  const place = useRef<HTMLSpanElement>(null);
  const lastClick = useRef(Number.NEGATIVE_INFINITY);

  useEffect(() => {
    if (!isOpen) {
      return;
    }
    const closeOutside = ({ target }: MouseEvent) =>
      place.current?.contains(target as Node) || setIsOpen(false);
    document.addEventListener('mousedown', closeOutside, true);
    return () => document.removeEventListener('mousedown', closeOutside, true);
  }, [isOpen]);

  function close() {
    setIsOpen(false);
    editor.focus();
  }
  function toggle({ timeStamp }: React.MouseEvent) {
    if (timeStamp - lastClick.current < DOUBLE_CLICK_MS) {
      return;
    }
    lastClick.current = timeStamp;
    if (isOpen) {
      close();
    } else {
      setIsOpen(true);
    }
  }
  return (
    <Place
      ref={place}
      onBlur={({ currentTarget, relatedTarget }) => {
        if (relatedTarget && !currentTarget.contains(relatedTarget)) {
          setIsOpen(false);
        }
      }}
      // Before the picker, which would only empty its search field.
      onKeyDownCapture={event => {
        if (isOpen && isEscape(event.nativeEvent)) {
          event.stopPropagation();
          close();
        }
      }}
      onKeyDown={event => {
        if (/^Page(Up|Down)$/.test(event.key)) {
          // The messages would scroll.
          event.preventDefault();
          event.stopPropagation();
        }
      }}
    >
      <ToggleEmojiButton isOpen={isOpen} onClick={toggle} />
      {isOpen && (
        <Anchor>
          <MivraEmojiPanel onEmojiClicked={({ native }) => insert(editor, native)} />
        </Anchor>
      )}
    </Place>
  );
}

function insert(editor: LexicalEditor, emoji: string): void {
  editor.update(
    () => {
      const selection = $getSelection();
      if ($isRangeSelection(selection)) {
        selection.insertText(emoji);
      }
    },
    // The focus stays in the panel, for the next one.
    { tag: SKIP_DOM_SELECTION_TAG },
  );
}

const Place = styled.span`
  align-self: end;
  flex: none;
  line-height: 0;

  > button {
    border-radius: 12px;
  }
`;

/** The panel keeps above the text, however many lines that has. */
const Anchor = styled.span`
  inset-inline-start: -54px;
  line-height: normal;
  position: absolute;
  top: 60px;
`;
