/** Which parts of a text are links. */
import { LinkifyIt } from 'linkify-it';

const linkFinder = new LinkifyIt();

/** The links as they are written, in their order. */
export function findLinks(text = ''): string[] {
  return (linkFinder.match(text) ?? []).map(({ text: link }) => link);
}
