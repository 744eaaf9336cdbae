/** Text that comes at once, pasted or from a draft, and stays as it is. */
import {
  $addUpdateTag,
  $createLineBreakNode,
  $createTextNode,
  $getSelection,
  $hasUpdateTag,
  $isRangeSelection,
  COMMAND_PRIORITY_LOW,
  CONTROLLED_TEXT_INSERTION_COMMAND,
  type LexicalEditor,
  type LexicalNode,
  mergeRegister,
  PASTE_COMMAND,
  type RangeSelection,
} from 'lexical';
import { cleanText } from '../../../core/received-text';
import { $findCodeBlock } from './nodes';

/** Tells what is copied here from what other programs copy. */
export const NAMESPACE = 'ChatEditor';

/** More text than that in one piece is not formatted: it would hold up the window at every key. */
export const MAX_FORMATTED_LENGTH = 5000;

const AS_IT_IS = 'as-it-is';

/**
 * Whether the change brings such text. Its lines don't turn into lists or blocks of code: code that somebody pastes would
 * come out changed.
 */
export const $isAsItIs = (): boolean => $hasUpdateTag(AS_IT_IS);

export function $insertPlainText(text: string): void {
  $addUpdateTag(AS_IT_IS);
  splitText(text).forEach((piece, index) => {
    if (index > 0) {
      $changeSelection(selection =>
        $findCodeBlock(selection.anchor.getNode())
          ? selection.insertLineBreak()
          : selection.insertParagraph(),
      );
    }
    $changeSelection(selection => selection.insertNodes($createLines(piece)));
  });
}

/** Each change may bring another selection. */
function $changeSelection(change: (selection: RangeSelection) => void): void {
  const selection = $getSelection();
  if ($isRangeSelection(selection)) {
    change(selection);
  }
}

/** Browsers lose a line feed at the end of a text, so each has a node of its own. */
const $createLines = (text: string): LexicalNode[] =>
  text
    .split(/(\n)/)
    .filter(Boolean)
    .map(part => (part === '\n' ? $createLineBreakNode() : $createTextNode(part)));

/** The lines of a long text stay together in pieces, as thousands of paragraphs would take long to draw. */
function splitText(text: string): string[] {
  if (text.length <= MAX_FORMATTED_LENGTH) {
    return text.split('\n');
  }
  const end = text.indexOf('\n', MAX_FORMATTED_LENGTH + 1);
  const isLast = end < 0 || text.length - end <= MAX_FORMATTED_LENGTH;
  return isLast ? [text] : [text.slice(0, end), ...splitText(text.slice(end + 1))];
}

/** Pastes and drops the text alone: formats without visible markers, pictures and tables would not be sent as they look. */
export const registerPlainText = (editor: LexicalEditor): (() => void) =>
  mergeRegister(
    editor.registerCommand(
      PASTE_COMMAND,
      event => {
        const isText = 'clipboardData' in event && $insertTextOf(event.clipboardData);
        if (isText) {
          event.preventDefault();
        }
        return isText;
      },
      COMMAND_PRIORITY_LOW,
    ),
    editor.registerCommand(
      CONTROLLED_TEXT_INSERTION_COMMAND,
      event => typeof event !== 'string' && $insertTextOf(event.dataTransfer),
      COMMAND_PRIORITY_LOW,
    ),
  );

function $insertTextOf(data: DataTransfer | null): boolean {
  const text = data?.getData('text/plain');
  // What comes from an editor of ours brings its mentions.
  if (!text || data?.getData('application/x-lexical-editor').includes(`"${NAMESPACE}"`)) {
    return false;
  }
  $insertPlainText(cleanText(text.replaceAll('\r\n', '\n')));
  return true;
}
