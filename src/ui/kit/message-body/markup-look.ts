/** How markup looks, in messages and while they are written. */
import { css } from 'styled-components';

export const quoteLook = css`
  background: #00000026;
  border-inline-start: 4px solid var(--color-accent);
  border-radius: 4px;
  margin: 4px 0;
  padding: 4px 10px;
`;

export const codeBlockLook = css`
  background: #00000026;
  font: 13px / 1.5 var(--font-mono), monospace;
  padding: 8px 10px;
  tab-size: 2;
`;

export const inlineCodeLook = css`
  font-family: var(--font-mono), monospace;
  font-size: 0.93em;
`;

/** Its numbers stand in the room before the text, which grows with the digits of the first. */
export const listLook = css`
  margin: 0;
  padding-inline-start: 22px;
  padding-inline-start: max(22px, (log(attr(start type(<number>), 1), 10) + 1.3) * 1ch);
`;

/** Where a list stands on one line, its numbers are text like the rest: they may be years. */
export const inlineItemLook = css`
  li::before {
    content: ' ';
  }
  ol li {
    counter-increment: list-item;
  }
  ol li::before {
    content: ' ' counter(list-item) '. ';
  }
`;
