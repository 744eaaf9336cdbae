/** Which parts of a text are links, and which links may be trusted. */
import { LinkifyIt } from 'linkify-it';

/** People leave out the scheme. */
const linkFinder = new LinkifyIt({ fuzzyLink: true });

const MAX_HREF_LENGTH = 2 ** 12;
const MAX_HOST_LENGTH = 2 ** 11;
const VALID_URI_CHARACTERS = /^[\w%:/?#[\]@!$&'()*+,;=.~-]*$/;

export interface FoundLink {
  readonly start: number;
  readonly end: number;
  /** As it is written. */
  readonly text: string;
  /** With a scheme, where the text leaves it out. */
  readonly url: string;
}

export const locateLinks = (text: string): FoundLink[] =>
  (linkFinder.match(text) ?? []).map(({ index, lastIndex, raw, url }) => ({
    start: index,
    end: lastIndex,
    text: raw,
    url,
  }));

/** The links as they are written, in their order; none that the caret stands in, since it is still being typed. */
export function findLinks(text = '', caret?: number): string[] {
  const isBeingTyped = ({ start, end }: FoundLink) =>
    caret !== undefined &&
    start <= caret &&
    end >= caret &&
    !(end === text.length && caret === text.length);
  return locateLinks(text)
    .filter(link => !isBeingTyped(link))
    .map(link => link.text);
}

export const getDomain = (href: string): string | null => URL.parse(href)?.hostname ?? null;

export const isLinkSafeToPreview = (href: string): boolean =>
  URL.parse(href)?.protocol === 'https:' && !isLinkSneaky(href);

/** A link that may lead elsewhere than it seems to. */
export function isLinkSneaky(href: string): boolean {
  const url = href.length <= MAX_HREF_LENGTH ? URL.parse(href) : null;
  if (!url || url.username || !url.hostname || url.hostname.length > MAX_HOST_LENGTH) {
    return true;
  }
  const labels = url.hostname.split('.');
  if (url.hostname.includes('%') || labels.length < 2 || labels.includes('')) {
    return true;
  }
  if (mixesScripts(labels)) {
    return true;
  }
  const pathStart = href.indexOf('/', url.protocol.length + 4);
  return pathStart >= 0 && !VALID_URI_CHARACTERS.test(href.slice(pathStart));
}

/**
 * Latin letters beside others that look like them. In its encoded form a label of another script begins with "xn--",
 * and its ASCII characters, if it has any, stand before a hyphen.
 */
function mixesScripts(labels: readonly string[]): boolean {
  const foreign = labels.filter(label => label.startsWith('xn--'));
  return (
    foreign.length > 0 &&
    (foreign.length < labels.length || foreign.some(label => label.slice(4).includes('-')))
  );
}
