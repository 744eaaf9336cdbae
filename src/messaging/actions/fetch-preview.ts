/**
 * Looks at a web page for its title and its picture. This goes straight from this machine to the page's server, with no
 * onion path between, and over https alone.
 */
import { concatUInt8Array } from '../../core/concat-bytes';
import { log } from '../../core/log';
import type { HttpRequest, HttpStream, HttpStreamOpener } from '../../shell/http';
import { type LinkPreviewMetadata, parseContentType, readMetadata } from './page-metadata';

export interface LinkPreviewImage {
  readonly data: Uint8Array;
  readonly contentType: string;
}

/** The first one included. */
const MAX_REQUEST_COUNT_WITH_REDIRECTS = 20;
const REDIRECT_STATUSES: ReadonlySet<number> = new Set([301, 302, 303, 307, 308]);

const MAX_HTML_BYTES_TO_LOAD = 500 * 1024;
const MIN_HTML_CONTENT_LENGTH = 8;
const MIN_IMAGE_CONTENT_LENGTH = 8;
const MAX_IMAGE_CONTENT_LENGTH = 1024 * 1024;
const VALID_IMAGE_MIME_TYPES: ReadonlySet<string | null> = new Set([
  'image/gif',
  'image/x-icon',
  'image/jpeg',
  'image/png',
  'image/webp',
]);

const USER_AGENT = { 'User-Agent': 'WhatsApp' };

/** Gives null for whatever is no page with a title, and says why in the log. */
export async function fetchLinkPreviewMetadata(
  open: HttpStreamOpener,
  href: string,
  signal: AbortSignal,
): Promise<LinkPreviewMetadata | null> {
  const caller = 'fetchLinkPreviewMetadata';
  const headers = { Accept: 'text/html,application/xhtml+xml', ...USER_AGENT };
  const found = await fetchWithRedirects(open, { url: href, headers, signal }).catch(() => null);
  if (!found) {
    return refuse(caller, 'failed to fetch link preview HTML');
  }
  const { reply, url } = found;
  try {
    const length = parseContentLength(reply.headers['content-length']);
    const { type, charset } = parseContentType(reply.headers['content-type']);
    if (!isSuccess(reply)) {
      return refuse(caller, `got a ${reply.status} status code`);
    }
    if (!isInline(reply.headers['content-disposition'])) {
      return refuse(caller, 'Content-Disposition header is not inline');
    }
    if (length < MIN_HTML_CONTENT_LENGTH) {
      return refuse(caller, 'Content-Length is too short');
    }
    if (type !== 'text/html') {
      return refuse(caller, 'Content-Type is not HTML');
    }
    const html = await readStart(reply, Math.min(length, MAX_HTML_BYTES_TO_LOAD));
    return signal.aborted ? null : readMetadata(html, charset, url);
  } finally {
    reply.close();
  }
}

/** Gives null for whatever is no picture of a size that we take, and says why in the log. */
export async function fetchLinkPreviewImage(
  open: HttpStreamOpener,
  href: string,
  signal: AbortSignal,
): Promise<LinkPreviewImage | null> {
  const caller = 'fetchLinkPreviewImage';
  const maxBodyBytes = MAX_IMAGE_CONTENT_LENGTH;
  const request = { url: href, headers: USER_AGENT, maxBodyBytes, signal };
  const found = await fetchWithRedirects(open, request).catch(() => null);
  if (!found) {
    return refuse(caller, 'failed to fetch image');
  }
  const { reply } = found;
  try {
    const length = parseContentLength(reply.headers['content-length']);
    const { type } = parseContentType(reply.headers['content-type']);
    if (signal.aborted) {
      return null;
    }
    if (!isSuccess(reply)) {
      return refuse(caller, `got a ${reply.status} status code`);
    }
    if (length < MIN_IMAGE_CONTENT_LENGTH) {
      return refuse(caller, 'Content-Length is too short');
    }
    if (length > MAX_IMAGE_CONTENT_LENGTH) {
      return refuse(caller, 'Content-Length is too large or is unset');
    }
    if (type === null || !VALID_IMAGE_MIME_TYPES.has(type)) {
      return refuse(caller, 'Content-Type is not an image');
    }
    const pieces: Uint8Array[] = [];
    for await (const piece of reply.body) {
      pieces.push(piece);
    }
    return { data: concatUInt8Array(...pieces), contentType: type };
  } catch {
    return refuse(caller, 'failed to read body');
  } finally {
    reply.close();
  }
}

interface Found {
  readonly reply: HttpStream;
  /** Where the reply came from. */
  readonly url: string;
}

async function fetchWithRedirects(open: HttpStreamOpener, request: HttpRequest): Promise<Found> {
  const caller = 'fetchWithRedirects';
  const seen = new Set<string>();
  let { url } = request;
  while (seen.size < MAX_REQUEST_COUNT_WITH_REDIRECTS) {
    if (seen.has(url)) {
      throw fail(caller, 'found a redirect loop');
    }
    seen.add(url);
    const reply = await open({ ...request, url });
    if (!REDIRECT_STATUSES.has(reply.status)) {
      return { reply, url };
    }
    reply.close();
    const { location } = reply.headers;
    if (!location) {
      throw fail(caller, 'got a redirect status code but no Location header; bailing');
    }
    const next = URL.parse(location, url);
    if (next?.protocol !== 'https:') {
      throw fail(caller, 'got a redirect status code and an invalid Location header');
    }
    next.hash = '';
    url = next.href;
  }
  throw fail(caller, 'too many redirects');
}

/** What comes until the limit or an error. A page has its title near its beginning. */
async function readStart({ body }: HttpStream, maxBytes: number): Promise<Uint8Array> {
  const start = new Uint8Array(maxBytes);
  let size = 0;
  try {
    for await (const piece of body) {
      const taken = piece.subarray(0, maxBytes - size);
      start.set(taken, size);
      size += taken.length;
      if (size === maxBytes) {
        break;
      }
    }
  } catch (error) {
    log.warn('getHtmlDocument: error when reading body; continuing with what we got', error);
  }
  return start.subarray(0, size);
}

const isSuccess = ({ status }: HttpStream) => status >= 200 && status <= 299;

const isInline = (disposition: string | undefined) =>
  !disposition || disposition.split(';')[0] === 'inline';

/** One that nobody tells counts as the longest. */
const parseContentLength = (header: string | undefined): number =>
  /^\d{1,10}$/.test(header ?? '') ? Number(header) : Number.POSITIVE_INFINITY;

function refuse(caller: string, reason: string): null {
  log.warn(`${caller}: ${reason}; bailing`);
  return null;
}

function fail(caller: string, reason: string): Error {
  const message = `${caller}: ${reason}`;
  log.warn(message);
  return new Error(message);
}
