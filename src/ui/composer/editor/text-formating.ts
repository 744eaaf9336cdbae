/** Shows markup while it is written. */
import {
  $createTextNode,
  $getSelection,
  $isRangeSelection,
  $isTextNode,
  COMMAND_PRIORITY_HIGH,
  INSERT_PARAGRAPH_COMMAND,
  KEY_BACKSPACE_COMMAND,
  type LexicalEditor,
  mergeRegister,
  type NodeKey,
  type PointType,
  TextNode,
} from 'lexical';
import { $addLineOfCode, $endEmptyCodeBlock, $startBlock } from './block-markup';
import { type Piece, processText } from './inline-markup';
import { $isCodeBlockNode, $isMarkerToken } from './nodes';
import { $isAsItIs, MAX_FORMATTED_LENGTH } from './plain-text';

/** Looks at all that is there as it begins. */
export function registerTextFormating(editor: LexicalEditor): () => void {
  /** The transform is called for the nodes that it made, too. */
  const made = new Set<NodeKey>();
  return mergeRegister(
    editor.registerNodeTransform(TextNode, node => {
      if (!made.delete(node.getKey())) {
        for (const each of $format(node)) {
          made.add(each.getKey());
        }
      }
    }),
    editor.registerCommand(INSERT_PARAGRAPH_COMMAND, $addLineOfCode, COMMAND_PRIORITY_HIGH),
    editor.registerCommand(KEY_BACKSPACE_COMMAND, $endEmptyCodeBlock, COMMAND_PRIORITY_HIGH),
  );
}

/** Gives the text nodes that it made. */
function $format(node: TextNode): readonly TextNode[] {
  if ($isCodeBlockNode(node.getParent()) || (node.isToken() && !$isMarkerToken(node))) {
    return [];
  }
  const run = $getRun(node);
  if (run.some(part => part.isComposing())) {
    // The input method still holds the text, and hands it over changed again.
    return [];
  }
  const text = run.map(part => part.getTextContent()).join('');
  if (text.length > MAX_FORMATTED_LENGTH) {
    return [];
  }
  if (
    (!$isAsItIs() && $startBlock(run, text)) ||
    !(/[`*_~]/.test(text) || run.some($isMarkerToken))
  ) {
    return [];
  }
  const pieces = processText(text);
  return pieces.length === run.length && pieces.every((piece, index) => $shows(run[index], piece))
    ? []
    : $replaceRun(run, pieces);
}

/** The text nodes without anything else between them. */
function $getRun(node: TextNode): readonly TextNode[] {
  const $follow = (step: 'getPreviousSibling' | 'getNextSibling') => {
    const nodes: TextNode[] = [];
    for (let next = node[step](); $isTextNode(next); next = next[step]()) {
      nodes.push(next);
    }
    return nodes;
  };
  return [...$follow('getPreviousSibling').reverse(), node, ...$follow('getNextSibling')];
}

const $shows = (node: TextNode | undefined, { text, format, isMarker }: Piece) =>
  node?.getTextContent() === text && node.getFormat() === format && node.isToken() === isMarker;

function $replaceRun(run: readonly TextNode[], pieces: readonly Piece[]): readonly TextNode[] {
  const first = run[0] as TextNode;
  const selection = $getSelection();
  const points = $isRangeSelection(selection) ? [selection.anchor, selection.focus] : [];
  const offsets = points.map(point => $getOffset(run, point));

  const nodes = pieces.map(({ text, format, isMarker }) =>
    $createTextNode(text)
      .setFormat(format)
      .setMode(isMarker ? 'token' : 'normal'),
  );
  const parent = first.getParentOrThrow();
  const start = first.getIndexWithinParent();
  parent.splice(start, run.length, nodes);

  points.forEach((point, index) => {
    const offset = offsets[index];
    if (offset !== undefined) {
      $setOffset(nodes, point, offset);
    } else if (point.key === parent.getKey() && point.offset > start) {
      point.set(point.key, point.offset + nodes.length - run.length, 'element');
    }
  });
  return nodes;
}

/** Puts the point behind so many characters of the run. */
function $setOffset(run: readonly TextNode[], point: PointType, offset: number): void {
  let left = offset;
  for (const node of run) {
    const size = node.getTextContentSize();
    if (left <= size) {
      point.set(node.getKey(), left, 'text');
      return;
    }
    left -= size;
  }
}

/** How many characters of the run stand before the point, if that is in the run. */
function $getOffset(run: readonly TextNode[], point: PointType): number | undefined {
  const parent = run[0]?.getParent();
  const isBetween = point.type === 'element' && point.getNode().is(parent ?? null);
  const index = isBetween
    ? point.offset - (run[0]?.getIndexWithinParent() ?? 0)
    : run.findIndex(node => node.getKey() === point.key);
  if (index < 0 || index > run.length) {
    return undefined;
  }
  const before = run.slice(0, index).reduce((size, node) => size + node.getTextContentSize(), 0);
  return isBetween ? before : before + point.offset;
}
