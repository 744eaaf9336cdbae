/** Underlines what the dictionaries don't know in a text that is being written, and lets the editing menu replace it. */
import {
  $getNearestNodeFromDOMNode,
  $isTextNode,
  CAN_REDO_COMMAND,
  CAN_UNDO_COMMAND,
  COMMAND_PRIORITY_LOW,
  type LexicalEditor,
  mergeRegister,
} from 'lexical';
import { log } from '../../../core/log';
import { type SpellChecker, spellChecker } from '../../../shell/spelling';
import { misspellingFinders } from '../../kit/EditMenu';

/** The name of the marks for styles. */
export const MISSPELLED = 'misspelled';

/** Lets the user write in peace. */
const CHECK_DELAY_MS = 300;

/** Longer texts are pasted, not written. */
const MAX_LENGTH = 20_000;

/** No prose: addresses, names of files, numbers. */
const ODD_PIECE = /[\d@/\\_:]|\.\p{L}/u;
const WORD = /\p{L}[\p{L}\p{M}]*(?:['’]\p{L}[\p{L}\p{M}]*)*/gu;

const UNCHECKED = '.code, .code-block, .mention-node';

interface Word {
  readonly text: string;
  readonly range: Range;
}

export function registerSpelling(editor: LexicalEditor): () => void {
  const checker = spellChecker.peek();
  const field = editor.getRootElement();
  return checker && field ? watch(editor, field, checker) : () => {};
}

function watch(editor: LexicalEditor, field: HTMLElement, checker: SpellChecker): () => void {
  /** Whether each word is misspelled, as far as that was asked. */
  const known = new Map<string, boolean>();
  let misspelled: readonly Word[] = [];
  let timer: ReturnType<typeof setTimeout> | undefined;

  function mark(words: readonly Word[]): void {
    misspelled = words;
    CSS.highlights.set(MISSPELLED, new Highlight(...words.map(({ range }) => range)));
  }

  async function check(): Promise<void> {
    const texts = new Set(findWords(field).map(({ text }) => text));
    const unknown = [...texts].filter(text => !known.has(text));
    if (unknown.length > 0) {
      const wrong = new Set(await checker.findMisspelled(unknown));
      for (const text of unknown) {
        known.set(text, wrong.has(text));
      }
    }
    // Other words may stand there by now, or another conversation may be open.
    if (field.isConnected) {
      mark(findWords(field).filter(({ text, range }) => known.get(text) && !isBeingWritten(range)));
    }
  }

  function checkSoon(): void {
    clearTimeout(timer);
    timer = setTimeout(
      () => check().catch(error => log.warn('The spelling could not be checked:', error)),
      CHECK_DELAY_MS,
    );
  }

  misspellingFinders.set(field, async ({ clientX, clientY }) => {
    const place = document.caretRangeFromPoint(clientX, clientY);
    const word = misspelled.find(
      ({ range }) => place && range.isPointInRange(place.startContainer, place.startOffset),
    );
    return (
      word && {
        suggestions: await checker.suggest(word.text),
        replace: suggestion => replace(editor, word.range, suggestion),
      }
    );
  });
  // There may be a draft.
  checkSoon();
  const unregister = editor.registerUpdateListener(checkSoon);
  return () => {
    clearTimeout(timer);
    unregister();
    mark([]);
  };
}

function findWords(field: HTMLElement): Word[] {
  if (field.textContent.length > MAX_LENGTH) {
    return [];
  }
  const words: Word[] = [];
  const walker = document.createTreeWalker(field, NodeFilter.SHOW_TEXT);
  for (let node = walker.nextNode(); node; node = walker.nextNode()) {
    if (node.parentElement?.closest(UNCHECKED)) {
      continue;
    }
    for (const { 0: piece, index } of (node.nodeValue ?? '').matchAll(/\S+/g)) {
      if (ODD_PIECE.test(piece)) {
        continue;
      }
      for (const { 0: text, index: start } of piece.matchAll(WORD)) {
        const range = new Range();
        range.setStart(node, index + start);
        range.setEnd(node, index + start + text.length);
        words.push({ text, range });
      }
    }
  }
  return words;
}

/** The caret stands at its end. */
function isBeingWritten({ endContainer, endOffset }: Range): boolean {
  const selection = getSelection();
  return (
    selection?.isCollapsed === true &&
    selection.focusNode === endContainer &&
    selection.focusOffset === endOffset
  );
}

function replace(editor: LexicalEditor, range: Range, suggestion: string): void {
  const { startContainer, startOffset, endOffset } = range;
  editor.update(() => {
    const node = $getNearestNodeFromDOMNode(startContainer);
    if ($isTextNode(node)) {
      node.select(startOffset, endOffset).insertText(suggestion);
    }
  });
}

/** For the editing menu, which knows only the browser's own history. */
export function registerHistoryState(editor: LexicalEditor): () => void {
  const tell = (name: 'canUndo' | 'canRedo') => (isPossible: boolean) => {
    const root = editor.getRootElement();
    if (root) {
      root.dataset[name] = String(isPossible);
    }
    return false;
  };
  return mergeRegister(
    editor.registerCommand(CAN_UNDO_COMMAND, tell('canUndo'), COMMAND_PRIORITY_LOW),
    editor.registerCommand(CAN_REDO_COMMAND, tell('canRedo'), COMMAND_PRIORITY_LOW),
  );
}
