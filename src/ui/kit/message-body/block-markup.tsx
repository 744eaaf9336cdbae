/** Markup that takes whole lines: lists, quotes and blocks of code. */
import { Fragment, type ReactNode } from 'react';
import { formatText } from './inline-markup';

export const FENCE = '```';
/** The rest of a line ends at a line break of any kind. */
const BULLET_LINE = /^[-*]\s+(.*)/;
const NUMBERED_LINE = /^(\d+)\.\s+(.*)/;
const QUOTE_LINE = /^>\s+(.*)/;

export const isListLine = (line = '') => /^([-*]|\d+\.)\s/.test(line);

interface List {
  /** Of the first item; bullets have none. */
  readonly start: number | undefined;
  readonly items: ReactNode[];
}

export function renderMarkdownBlocks(text: string, isConvoListItem = false): ReactNode[] {
  const blocks: ReactNode[] = [];
  const add = (block: ReactNode) => blocks.push(<Fragment key={blocks.length}>{block}</Fragment>);
  let list: List | undefined;
  let code: string[] | undefined;

  function closeList() {
    if (list) {
      add(drawList(list));
      list = undefined;
    }
  }
  function addItem(start: number | undefined, text = '') {
    if (list && (list.start === undefined) !== (start === undefined)) {
      closeList();
    }
    list ??= { start, items: [] };
    list.items.push(formatText(text));
  }

  for (const line of text ? text.split('\n') : []) {
    const [, bullet] = BULLET_LINE.exec(line) ?? [];
    const [, number, numbered] = NUMBERED_LINE.exec(line) ?? [];
    if (!isConvoListItem && line.trim().startsWith(FENCE)) {
      if (code) {
        add(<CodeBlock lines={code} />);
        code = undefined;
      } else {
        closeList();
        code = [];
      }
    } else if (code) {
      code.push(line);
    } else if (bullet !== undefined) {
      addItem(undefined, bullet);
    } else if (number !== undefined) {
      addItem(Number(number), numbered);
    } else {
      closeList();
      add(drawLine(line, isConvoListItem));
    }
  }
  closeList();
  if (code?.length) {
    add(<CodeBlock lines={code} />);
  }
  return blocks;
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
