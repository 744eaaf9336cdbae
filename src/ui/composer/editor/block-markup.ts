/** Lists, quotes and blocks of code while they are written. */
import { $createListItemNode, $createListNode, $isListNode } from '@lexical/list';
import { $createQuoteNode } from '@lexical/rich-text';
import {
  $createParagraphNode,
  $createTextNode,
  $getSelection,
  $isParagraphNode,
  $isRangeSelection,
  type LexicalNode,
  type ParagraphNode,
  type TextNode,
} from 'lexical';
import { FENCE } from '../../kit/message-body/block-markup';
import { $createCodeBlockNode, $findCodeBlock } from './nodes';

/** Editors hold some blanks as no-break spaces. Numbers must come out as they were written. */
const MARKER = /^(?:>|([-*])|(0|[1-9]\d{0,8})\.)[ \u00a0]/;

/** Turns a paragraph that begins like a block into that block. The run is the text that changed. */
export function $startBlock(run: readonly TextNode[], text: string): boolean {
  const paragraph = run[0]?.getParent();
  if (!$isParagraphNode(paragraph) || !run[0]?.is(paragraph.getFirstChild())) {
    return false;
  }
  if (text.trim() === FENCE && run.length === paragraph.getChildrenSize()) {
    paragraph.replace($createCodeBlockNode()).selectEnd();
    return true;
  }
  const [marker, bullet, number] = MARKER.exec(text) ?? [];
  if (!marker) {
    return false;
  }
  const rest = text.slice(marker.length);
  const content = [
    ...(rest ? [$createTextNode(rest)] : []),
    ...(run.at(-1)?.getNextSiblings() ?? []),
  ];
  if (bullet || number) {
    return $startListItem(paragraph, content, number === undefined ? undefined : Number(number));
  }
  const hasCaret = $holdsCaret(paragraph);
  const quote = paragraph.replace($createQuoteNode()).append(...content);
  if (hasCaret) {
    quote.selectEnd();
  }
  return true;
}

function $startListItem(
  paragraph: ParagraphNode,
  content: readonly LexicalNode[],
  number: number | undefined,
): boolean {
  const type = number === undefined ? 'bullet' : 'number';
  const previous = paragraph.getPreviousSibling();
  const list = $isListNode(previous) && previous.getListType() === type ? previous : undefined;
  const isNext = list && number === list.getStart() + list.getChildrenSize();
  if (list && number !== undefined && !isNext && content.length > 0) {
    // Such a line may begin with a date, and a list would count on from the line above.
    return false;
  }
  const hasCaret = $holdsCaret(paragraph);
  const item = $createListItemNode();
  if (list) {
    list.append(item);
    item.append(...content);
    paragraph.remove();
  } else {
    paragraph.replace($createListNode(type, number).append(item));
    item.append(...content);
  }
  if (hasCaret) {
    item.selectEnd();
  }
  return true;
}

function $holdsCaret(paragraph: ParagraphNode): boolean {
  const selection = $getSelection();
  const node = $isRangeSelection(selection) && selection.anchor.getNode();
  return Boolean(node && (node.is(paragraph) || paragraph.isParentOf(node)));
}

/** Enter. */
export function $addLineOfCode(): boolean {
  const selection = $getSelection();
  if (!$isRangeSelection(selection) || !$findCodeBlock(selection.anchor.getNode())) {
    return false;
  }
  selection.insertLineBreak();
  return true;
}

/** Backspace: the way out of a block of code. */
export function $endEmptyCodeBlock(event: KeyboardEvent | null): boolean {
  const selection = $getSelection();
  if (!$isRangeSelection(selection) || !selection.isCollapsed()) {
    return false;
  }
  const node = selection.anchor.getNode();
  const block = $findCodeBlock(node);
  if (
    !block ||
    block.getTextContent().trim() ||
    selection.anchor.offset > 0 ||
    (!node.is(block) && node.getPreviousSibling())
  ) {
    return false;
  }
  event?.preventDefault();
  block.replace($createParagraphNode()).select();
  return true;
}
