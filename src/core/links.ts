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
  (linkFinder.match(blankMarkers(text)) ?? []).map(({ index, lastIndex, raw, url }) => ({
    start: index,
    end: lastIndex,
    text: raw,
    url,
  }));

const MARKERS_OR_LINE_END = /[*_~]+|\n/g;

/**
 * Puts blanks in the place of markers around words. Else "*https://one.org/a*" would lead to a page that ends in "*", and
 * "_https://one.org_" would be no link at all. What stands inside a link belongs to it.
 */
function blankMarkers(text: string): string {
  const units = text.split('');
  const open = new Map<string, number>();
  for (const { 0: markers, index } of text.matchAll(MARKERS_OR_LINE_END)) {
    const isAtStart = /^\s?$/.test(text.charAt(index - 1));
    const isAtEnd = /^[\s.,!?]?$/.test(text.charAt(index + markers.length));
    if (markers === '\n') {
      open.clear();
    } else if (isAtStart !== isAtEnd) {
      markers.split('').forEach((marker, place) => {
        const start = open.get(marker);
        if (isAtStart) {
          open.set(marker, index + place);
        } else if (start !== undefined) {
          units[start] = ' ';
          units[index + place] = ' ';
          open.delete(marker);
        }
      });
    }
  }
  return units.join('');
}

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
  if (
    !url ||
    url.username ||
    url.password ||
    !url.hostname ||
    url.hostname.length > MAX_HOST_LENGTH
  ) {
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
