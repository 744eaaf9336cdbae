/** Finds the title and the picture that a web page names. Nothing in the page runs or loads. */
import { cutText } from '../../core/cut-text';
import { log } from '../../core/log';
import { cleanText } from '../../core/received-text';

const MAX_CONTENT_TYPE_LENGTH_TO_PARSE = 100;
/** Two lines show of it. With a long one the message could be too large to be sent. */
const MAX_TITLE_LENGTH = 300;
const BYTE_ORDER_MARK = [0xef, 0xbb, 0xbf];

export interface LinkPreviewMetadata {
  readonly title: string;
  readonly imageHref: string | null;
}

export interface ContentType {
  readonly type: string | null;
  readonly charset: string | null;
}

/** In lower case. */
export function parseContentType(header: string | null | undefined): ContentType {
  if (!header || header.length > MAX_CONTENT_TYPE_LENGTH_TO_PARSE) {
    return { type: null, charset: null };
  }
  const [type = null, ...parameters] = header
    .toLowerCase()
    .split(';')
    .map(part => part.trim())
    .filter(Boolean);
  const charsets = parameters.map(it => new URLSearchParams(it).get('charset')?.trim());
  return { type, charset: charsets.find(Boolean) ?? null };
}

/** Gives null for a page without a title. */
export function readMetadata(
  html: Uint8Array,
  charset: string | null,
  url: string,
): LinkPreviewMetadata | null {
  const page = parsePage(html, charset);
  const title = findProperty(page, ['og:title']) ?? page?.title.trim();
  if (!title) {
    log.warn("parseMetadata: HTML document doesn't have a title; bailing");
    return null;
  }
  const image =
    findProperty(page, ['og:image', 'og:image:url']) ??
    findLink(page, ['shortcut icon', 'icon', 'apple-touch-icon']);
  const imageUrl = image ? URL.parse(image, url) : null;
  if (imageUrl) {
    imageUrl.hash = '';
  }
  return {
    title: cutText(cleanText(title), MAX_TITLE_LENGTH),
    imageHref: imageUrl?.href ?? null,
  };
}

/** A page may tell its charset only in itself, and is then read once more. */
function parsePage(html: Uint8Array, charset: string | null): Document | undefined {
  const hasMark = BYTE_ORDER_MARK.every((byte, index) => html[index] === byte);
  const known = hasMark ? 'utf-8' : charset && makeDecoder(charset)?.encoding;
  const page = parse(html, known || 'utf-8');
  const declared = known ? null : findCharset(page);
  if (!declared) {
    return page;
  }
  if (!makeDecoder(declared)) {
    log.warn('getHtmlDocument: a page has an unknown charset:', declared);
    return undefined;
  }
  return parse(html, declared);
}

const parse = (html: Uint8Array, charset: string) =>
  new DOMParser().parseFromString(new TextDecoder(charset).decode(html), 'text/html');

function makeDecoder(charset: string): TextDecoder | undefined {
  try {
    return new TextDecoder(charset);
  } catch {
    return undefined;
  }
}

function findCharset(page: Document): string | null | undefined {
  const isContentType = (meta: Element) =>
    meta.getAttribute('http-equiv')?.toLowerCase() === 'content-type';
  const contentType = [...page.querySelectorAll('meta')].find(isContentType);
  return (
    parseContentType(contentType?.getAttribute('content')).charset ??
    page.querySelector('meta[charset]')?.getAttribute('charset')
  );
}

const findProperty = (page: Document | undefined, names: readonly string[]) =>
  findFirst(names, name =>
    page?.querySelector(`meta[property="${name}"]`)?.getAttribute('content'),
  );

function findLink(page: Document | undefined, rels: readonly string[]): string | undefined {
  const links = [...(page?.querySelectorAll('link') ?? [])];
  return findFirst(rels, rel =>
    links.find(link => link.getAttribute('rel')?.toLowerCase() === rel)?.getAttribute('href'),
  );
}

/** Of several elements with one name only the first is looked at. */
const findFirst = (names: readonly string[], read: (name: string) => string | null | undefined) =>
  names.map(name => read(name)?.trim()).find(Boolean);
