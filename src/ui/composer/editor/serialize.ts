/** The text of a draft, with its markup written out. */
import { $isListItemNode, $isListNode, type ListNode } from '@lexical/list';
import { $isQuoteNode } from '@lexical/rich-text';
import {
  $getRoot,
  $isElementNode,
  $isLineBreakNode,
  $isParagraphNode,
  $isTextNode,
  type ElementNode,
  type LexicalNode,
  type TextFormatType,
  type TextNode,
} from 'lexical';
import { FENCE } from '../../kit/message-body/block-markup';
import { writeMention } from './mention-form';
import { $isCodeBlockNode, $isMarkerToken, $isMentionNode } from './nodes';

/** Needs the editor's state around it. */
export const serializeEditor = (): string => serializeNode($getRoot());

function serializeNode(node: LexicalNode): string {
  if ($isTextNode(node)) {
    return serializeText(node);
  }
  if ($isMentionNode(node)) {
    return writeMention(node.getMention());
  }
  if ($isLineBreakNode(node)) {
    return '\n';
  }
  if ($isCodeBlockNode(node)) {
    return `${FENCE}\n${node.getTextContent()}\n${FENCE}`;
  }
  if ($isListNode(node)) {
    return serializeList(node);
  }
  if ($isQuoteNode(node)) {
    return `> ${serializeChildren(node)}\n`;
  }
  if ($isElementNode(node)) {
    return serializeChildren(node) + ($isParagraphNode(node) ? '\n' : '');
  }
  return '';
}

function serializeChildren(node: ElementNode): string {
  let isAfterMarker = false;
  return node
    .getChildren()
    .map(child => {
      isAfterMarker = $isTextNode(child) && (isAfterMarker || $isMarkerToken(child));
      // Its formats come from the markers, which are written as they stand.
      return isAfterMarker ? child.getTextContent() : serializeNode(child);
    })
    .join('');
}

function serializeList(list: ListNode): string {
  const lines = list.getChildren().map((child, index) => {
    const prefix = list.getListType() === 'number' ? `${list.getStart() + index}. ` : '- ';
    return $isListItemNode(child) ? prefix + serializeChildren(child) : serializeNode(child);
  });
  return `${lines.join('\n')}\n`;
}

/** For formats from the keyboard, as by Ctrl + B. From the inside out. */
const MARKERS: readonly (readonly [TextFormatType, string])[] = [
  ['code', '`'],
  ['italic', '_'],
  ['bold', '*'],
  ['strikethrough', '~'],
];

const serializeText = (node: TextNode) =>
  MARKERS.reduce(
    (text, [format, marker]) => (node.hasFormat(format) ? marker + text + marker : text),
    node.getTextContent(),
  );
