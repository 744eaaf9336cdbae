/**
 * Finds markup in a line while it is written: `code`, *bold*, _italic_ and ~struck~. The message shows a little more of it
 * formatted, beside punctuation for example.
 */
import { IS_BOLD, IS_CODE, IS_ITALIC, IS_STRIKETHROUGH } from 'lexical';
import { FENCE } from '../../kit/message-body/block-markup';

export interface Piece {
  readonly text: string;
  /** The format bits of the editor kit. */
  readonly format: number;
  readonly isMarker: boolean;
}

const FORMATS: Readonly<Record<string, number>> = {
  '`': IS_CODE,
  '*': IS_BOLD,
  _: IS_ITALIC,
  '~': IS_STRIKETHROUGH,
};

/** The pieces together are the text. */
export function processText(text: string, format = 0): Piece[] {
  const token = findToken(text);
  if (!token) {
    return text ? [{ text, format, isMarker: false }] : [];
  }
  const { start, end } = token;
  const marker = text.charAt(start);
  const inside = text.slice(start + 1, end);
  const insideFormat = format | (FORMATS[marker] as number);
  return [
    ...processText(text.slice(0, start), format),
    { text: marker, format, isMarker: true },
    ...(marker === '`'
      ? [{ text: inside, format: insideFormat, isMarker: false }]
      : processText(inside, insideFormat)),
    { text: marker, format, isMarker: true },
    ...processText(text.slice(end + 1), format),
  ];
}

function findToken(text: string): { readonly start: number; readonly end: number } | undefined {
  for (let start = 0; start < text.length; start += 1) {
    if (text.startsWith(FENCE, start)) {
      start += 2;
    } else if (text.charAt(start) in FORMATS && canOpen(text, start)) {
      const end = findClosing(text, start);
      // A pair with nothing in it is what somebody wants to say.
      if (end > start + 1 && canClose(text, end)) {
        return { start, end };
      }
    }
  }
  return undefined;
}

const isEdge = (character: string) => /^[\s`*_~]?$/.test(character);
const canOpen = (text: string, start: number) =>
  text.charAt(start + 1) !== ' ' && isEdge(text.charAt(start - 1));
const canClose = (text: string, end: number) =>
  text.charAt(end - 1) !== ' ' && isEdge(text.charAt(end + 1));

/** Doubled markers are nested pairs. */
function findClosing(text: string, start: number): number {
  const marker = text.charAt(start);
  let depth = 0;
  for (let index = start + 1; index < text.length; index += 1) {
    if (text.startsWith(FENCE, index)) {
      index += 2;
    } else if (text.charAt(index) === marker) {
      if (text.charAt(index + 1) === marker) {
        depth += 1;
        index += 1;
      } else if (depth === 0) {
        return index;
      } else {
        depth -= 1;
      }
    }
  }
  return -1;
}
