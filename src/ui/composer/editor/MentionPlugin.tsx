/** Offers the members of a group while "@" and the start of a name are written. */
import {
  $createTextNode,
  $getSelection,
  $isRangeSelection,
  $isTextNode,
  COMMAND_PRIORITY_HIGH,
  KEY_ESCAPE_COMMAND,
  type LexicalEditor,
  type TextNode,
} from 'lexical';
import { useEffect, useState } from 'react';
import { styled } from 'styled-components';
import { MemberListItem } from '../../kit/MemberListItem';
import { isEscape } from '../../kit/use-window-key';
import { VirtualRows } from '../../kit/VirtualRows';
import type { Mention } from './mention-form';
import { $createMentionNode } from './nodes';

interface Props {
  readonly editor: LexicalEditor;
  /** Those whose names hold the text. */
  readonly findUsers: (query: string) => readonly Mention[];
}

/** Names are written in all scripts. */
const TRIGGER = /@([\p{L}\p{M}\p{N}_]*)$/u;

const ROW_HEIGHT = 40;
const PADDING = 8;

/** Stands right after the text, inside the element that it opens above. */
export function MentionPlugin({ editor, findUsers }: Props) {
  const [query, setQuery] = useState<string>();
  useEffect(
    () =>
      editor.registerUpdateListener(({ editorState }) => {
        const text = editorState.read(() => $getTextAtCaret()?.getTextContent());
        setQuery(TRIGGER.exec(text ?? '')?.[1]);
      }),
    [editor],
  );
  const users = query === undefined ? [] : findUsers(query);
  const isOpen = users.length > 0;
  useEffect(() => {
    function close() {
      setQuery(undefined);
      return true;
    }
    return isOpen
      ? editor.registerCommand(KEY_ESCAPE_COMMAND, close, COMMAND_PRIORITY_HIGH)
      : undefined;
  }, [editor, isOpen]);
  if (!isOpen) {
    return null;
  }
  function insert(user: Mention) {
    editor.update(() => {
      const node = $getTextAtCaret();
      if (node) {
        const text = node.getTextContent().replace(TRIGGER, '');
        node
          .setTextContent(text)
          .select(text.length, text.length)
          .insertNodes([$createMentionNode(user), $createTextNode(' ')]);
      }
    });
    editor.focus();
  }
  return (
    <Dropdown
      className="mention-dropdown"
      style={{ height: users.length * ROW_HEIGHT + 2 * PADDING }}
      // The caret stays in the text.
      onMouseDown={event => event.preventDefault()}
      onKeyDown={event => {
        if (isEscape(event.nativeEvent)) {
          event.stopPropagation();
          editor.focus();
        }
      }}
    >
      <VirtualRows
        rows={users.map(user => ({ ...user, height: ROW_HEIGHT }))}
        aria-label={i18n('groupMembers')}
      >
        {(user, tabIndex) => (
          <button
            type="button"
            className="mention-item"
            tabIndex={tabIndex}
            onClick={() => insert(user)}
          >
            {renderUserMentionRow(user)}
          </button>
        )}
      </VirtualRows>
    </Dropdown>
  );
}

function $getTextAtCaret(): TextNode | undefined {
  const selection = $getSelection();
  const node = $isRangeSelection(selection) ? selection.anchor.getNode() : undefined;
  return $isTextNode(node) ? node : undefined;
}

const renderUserMentionRow = ({ id }: Mention) => (
  <MemberListItem
    pubkey={id}
    isSelected={false}
    disableBg
    onlyList
    dataTestId="mentions-popup-row"
  />
);

const Dropdown = styled.div`
  background: var(--color-context-menu-bg);
  border-radius: 16px;
  bottom: calc(100% + 10px);
  box-shadow: 0 12px 32px #0000003d, inset 0 0 0 1px var(--color-mivra-border);
  display: flex;
  flex-direction: column;
  inset-inline-start: 10px;
  max-height: 220px;
  padding: ${PADDING}px;
  position: absolute;
  width: 260px;
  z-index: 100;

  /* Whoever goes on elsewhere wants to see what it covers. Tab leads from the text to the names still. */
  :not(:focus) + &:not(:focus-within) {
    box-shadow: none;
    max-height: 0;
    overflow: hidden;
    padding-block: 0;
  }

  button {
    background: none;
    border: 0;
    border-radius: 10px;
    cursor: pointer;
    outline-offset: -2px;
    padding: 0;
    width: 100%;

    &:hover {
      background: var(--color-context-menu-hover-bg);
    }
  }
`;
