/** How a mention stands in a draft, which is plain text: its account id, and the name that the user picked. */

export interface Mention {
  readonly id: string;
  /** The name as it was when the user picked it. */
  readonly display: string;
}

const EDGE = '\uffd2';
const MIDDLE = '\uffd7';
const FORM = new RegExp(`@${EDGE}(.+?)${MIDDLE}(.*?)${EDGE}`, 'g');
/** People choose their names themselves: none may end the form early. */
const NOT_IN_NAME = new RegExp(`[${EDGE}${MIDDLE}\n\r\u2028\u2029]`, 'g');

export const writeMention = ({ id, display }: Mention): string =>
  `@${EDGE}${id}${MIDDLE}${display.replace(NOT_IN_NAME, '')}${EDGE}`;

/** As messages have it: "@" and the account id. */
export const cleanMentions = (draft: string): string => draft.replace(FORM, '@$1');

/** The mentions of a draft, and the texts around them. */
export function splitMentions(draft: string): readonly (string | Mention)[] {
  const pieces: (string | Mention)[] = [];
  let end = 0;
  for (const match of draft.matchAll(FORM)) {
    const [form, id = '', display = ''] = match;
    pieces.push(draft.slice(end, match.index), { id, display });
    end = match.index + form.length;
  }
  return [...pieces, draft.slice(end)];
}
