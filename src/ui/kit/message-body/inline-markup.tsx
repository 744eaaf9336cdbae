/** Markup inside a line: `code`, *bold*, _italic_ and ~struck~. */
import { Fragment, type ReactNode } from 'react';

/** From a marker to the next one of its kind, with something between them. */
const TOKEN = /([`*_~])(?!\1)([\s\S]+?)\1/g;
/** What may stand beside a token, so that "a*b*c" stays as it is. */
const BOUNDARY = /^[\s.,!?()[\]{}"'`*_~]?$/;

const ELEMENTS = { '*': 'strong', _: 'em', '~': 'del' } as const;

export function formatText(text: string): ReactNode[] {
  const parts: ReactNode[] = [];
  let end = 0;
  for (const match of text.matchAll(TOKEN)) {
    const [token, marker, inside = ''] = match;
    const after = match.index + token.length;
    if (isValidBoundary(text, match.index, after) && inside.trim()) {
      parts.push(text.slice(end, match.index), drawToken(marker as string, inside, match.index));
      end = after;
    }
  }
  parts.push(text.slice(end));
  return parts.filter(part => part !== '');
}

const isValidBoundary = (text: string, start: number, end: number) =>
  BOUNDARY.test(text.charAt(start - 1)) && BOUNDARY.test(text.charAt(end));

function drawToken(marker: string, inside: string, key: number): ReactNode {
  if (marker === '`') {
    return (
      <code key={key} className="inline-code">
        {inside}
      </code>
    );
  }
  const Element = ELEMENTS[marker as keyof typeof ELEMENTS];
  return (
    <Element key={key}>
      {formatText(inside).map((part, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the parts of a text have no other
        <Fragment key={index}>{part}</Fragment>
      ))}
    </Element>
  );
}
