/** Markup that takes whole lines: lists, quotes and blocks of code. */
import { Fragment, type ReactNode } from 'react';
import { formatText } from './inline-markup';

export const FENCE = '```';
/** Texts from other programs hold line breaks of other kinds. What follows them belongs to the line. */
const BULLET_LINE = /^[-*]\s+(.*)/s;
const NUMBERED_LINE = /^(\d+)\.\s+(.*)/s;
const QUOTE_LINE = /^>\s+(.*)/s;
/** A whole block of code. */
const CODE_LINE = /^\s*```(.+)```\s*$/s;

export const isListLine = (line = '') => /^([-*]|\d+\.)\s/.test(line);

interface List {
  /** Of the first item; bullets have none. */
  readonly start: number | undefined;
  readonly items: ReactNode[];
}

export function renderMarkdownBlocks(text: string, isConvoListItem = false): ReactNode[] {
  const blocks: ReactNode[] = [];
  const add = (block: ReactNode) => blocks.push(<Fragment key={blocks.length}>{block}</Fragment>);
  const lines = text ? text.split('\n') : [];
  let position = 0;
  while (position < lines.length) {
    const line = lines[position] ?? '';
    if (isListLine(line)) {
      const list = readList(lines, position);
      add(drawList(list));
      position += list.items.length;
    } else if (!isConvoListItem && line.trim().startsWith(FENCE)) {
      const { code, end } = readCode(lines, position);
      add(code);
      position = end;
    } else {
      add(drawLine(line, isConvoListItem));
      position += 1;
      if (isText(line) && position < lines.length && !isBlock(lines[position])) {
        add(<br />);
      }
    }
  }
  return blocks;
}

const isText = (line: string) => line.trim() !== '' && !QUOTE_LINE.test(line);
/** It begins a line of its own. */
const isBlock = (line = '') =>
  isListLine(line) || QUOTE_LINE.test(line) || line.trim().startsWith(FENCE);

/** The items of one kind that follow each other. */
function readList(lines: readonly string[], first: number): List {
  const isNumbered = NUMBERED_LINE.test(lines[first] ?? '');
  const items: ReactNode[] = [];
  let start: number | undefined;
  for (const line of lines.slice(first)) {
    const [, number, numbered] = NUMBERED_LINE.exec(line) ?? [];
    const text = isNumbered ? numbered : BULLET_LINE.exec(line)?.[1];
    if (text === undefined) {
      break;
    }
    if (isNumbered) {
      start ??= Number(number);
    }
    items.push(formatText(text));
  }
  return { start, items };
}

/** A block without an end goes on to the end of the text. */
function readCode(lines: readonly string[], first: number): { code: ReactNode; end: number } {
  const opening = lines[first] ?? '';
  const [, whole] = CODE_LINE.exec(opening) ?? [];
  if (whole !== undefined) {
    return { code: <CodeBlock lines={[whole]} />, end: first + 1 };
  }
  const closing = lines.findIndex((line, index) => index > first && line.trim().startsWith(FENCE));
  const end = closing < 0 ? lines.length : closing;
  const isMereText = end === first + 1 && closing < 0 && /[^`\s]/.test(opening);
  return {
    code: isMereText ? (
      <>
        {first > 0 && <br />}
        {opening}
      </>
    ) : (
      <CodeBlock lines={lines.slice(first + 1, end)} />
    ),
    end: end + 1,
  };
}

function drawLine(line: string, isConvoListItem: boolean): ReactNode {
  const [, quoted] = QUOTE_LINE.exec(line) ?? [];
  if (quoted !== undefined) {
    return isConvoListItem ? (
      ` ${i18n('quoteMessage')} `
    ) : (
      <blockquote className="markdown-quote">{formatText(quoted)}</blockquote>
    );
  }
  return line.trim() || isConvoListItem ? formatText(line) : <br />;
}

export function drawList({ start, items }: List): ReactNode {
  const rows = items.map((item, index) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: the lines of a text have no other
    <li key={index}>{item}</li>
  ));
  return start === undefined ? (
    <ul className="markdown-list">{rows}</ul>
  ) : (
    <ol className="markdown-list" start={start}>
      {rows}
    </ol>
  );
}

const CodeBlock = ({ lines }: { readonly lines: readonly string[] }) =>
  lines.length > 0 && <pre className="code-block">{lines.join('\n')}</pre>;
