import { beforeEach, expect, test, vi } from 'vitest';
import { setLogOutput } from '../../core/log';
import type { HttpStreamOpener } from '../../shell/http';
import { fetchLinkPreviewImage, fetchLinkPreviewMetadata } from './fetch-preview';

interface Reply {
  readonly status?: number;
  readonly headers?: Record<string, string>;
  readonly body?: string | Uint8Array | (() => AsyncIterable<Uint8Array>);
}

const HTML = { 'content-type': 'text/html' };
const PAGE = '<title>Moss</title>';
const START = 'https://a.test/';
const log: string[] = [];
const { signal } = new AbortController();

beforeEach(() => {
  log.length = 0;
  setLogOutput((_level, words) => log.push(words.join(' ')));
});

const toBytes = (body: string | Uint8Array) =>
  typeof body === 'string' ? new TextEncoder().encode(body) : body;

/** The web, page by page; others end in an error. */
const web = (pages: Record<string, Reply>) =>
  vi.fn<HttpStreamOpener>(async ({ url }) => {
    const page = pages[url];
    if (!page) {
      throw new Error(`There is no ${url}`);
    }
    const { status = 200, headers = HTML, body = PAGE } = page;
    async function* send() {
      yield toBytes(body as string);
    }
    const stream = typeof body === 'function' ? body() : send();
    return { status, statusText: '', headers, body: stream, close: () => {} };
  });

const read = (reply: Reply) => fetchLinkPreviewMetadata(web({ [START]: reply }), START, signal);

const redirect = (location?: string): Reply => ({
  status: 302,
  headers: location === undefined ? {} : { location },
});

/** From page 0 on, each leads to the next. */
const chain = (length: number) =>
  Object.fromEntries(
    Array.from({ length }, (_, index) => [
      index === 0 ? START : `https://a.test/${index}`,
      redirect(`/${index + 1}#part`),
    ]),
  );

test.each<[string, Record<string, Reply>, string | undefined, number]>([
  ['19 redirects', { ...chain(19), 'https://a.test/19': {} }, 'Moss', 20],
  ['20 redirects', { ...chain(20), 'https://a.test/20': {} }, undefined, 20],
  ['a loop', { [START]: redirect('/b'), 'https://a.test/b': redirect(START) }, undefined, 2],
  ['an open line', { [START]: redirect('http://a.test/b') }, undefined, 1],
  ['nowhere', { [START]: redirect() }, undefined, 1],
])('%s', async (_title, pages, title, requests) => {
  const open = web(pages);
  expect((await fetchLinkPreviewMetadata(open, START, signal))?.title).toBe(title);
  expect(open).toHaveBeenCalledTimes(requests);
});

test.each<[string, Reply]>([
  ['a status code', { status: 404 }],
  ['not inline', { headers: { ...HTML, 'content-disposition': 'attachment; filename=a' } }],
  ['too short', { headers: { ...HTML, 'content-length': '5' } }],
  ['not HTML', { headers: { 'content-type': 'application/xhtml+xml' } }],
  ["doesn't have a title", { body: '<p>Moss' }],
])('a page is refused: %s', async (_reason, reply) => {
  expect(await read(reply)).toBeNull();
  expect(log.join()).toMatch(/bailing/);
});

const latin = Uint8Array.from([...'<title>M\u00f6we</title>'], it => it.charCodeAt(0));

test.each<[string, Reply, string]>([
  [
    'its own type',
    { headers: { 'content-type': 'TEXT/HTML; Charset=ISO-8859-1' }, body: latin },
    'M\u00f6we',
  ],
  ['its own words', { body: concat('<meta charset="latin1">', latin) }, 'M\u00f6we'],
  [
    'its own words, where the type is unknown',
    {
      headers: { 'content-type': 'text/html; charset=x' },
      body: concat('<meta http-equiv="Content-Type" content="text/html; charset=latin1">', latin),
    },
    'M\u00f6we',
  ],
  [
    'a mark, whatever it says',
    { body: '\ufeff<meta charset="latin1"><title>M\u00f6we</title>' },
    'M\u00f6we',
  ],
])('the charset of a page comes from %s', async (_source, reply, title) =>
  expect(await read(reply)).toMatchObject({ title }),
);

function concat(start: string, end: Uint8Array): Uint8Array {
  return Uint8Array.from([...toBytes(start), ...end]);
}

test.each<[string, string, string | null]>([
  ['<meta property="og:title" content=" Fern "><title>x</title>', 'Fern', null],
  [
    '<meta property="og:title" content=""><meta property="og:title" content="x"><title>Moss</title>',
    'Moss',
    null,
  ],
  [
    `${PAGE}<meta property="og:image" content="/b.png#a"><link rel="icon" href="c">`,
    'Moss',
    'https://a.test/b.png',
  ],
  [
    `${PAGE}<link rel="icon" href="c"><link rel="Shortcut Icon" href="d">`,
    'Moss',
    'https://a.test/d',
  ],
  [`${PAGE}<link rel="icon shortcut" href="c">`, 'Moss', null],
])('%s', async (body, title, imageHref) =>
  expect(await read({ body })).toEqual({ title, imageHref }),
);

test.each([
  ['of a thousand letters', 'a'.repeat(1000), 'a'.repeat(300)],
  ['of a thousand accents', `a${'\u0301'.repeat(1000)}`, `a${'\u0301'.repeat(30)}`],
])('a title %s is cut', async (_what, written, title) =>
  expect(await read({ body: `<title>${written}` })).toMatchObject({ title }),
);

test('of an endless page the beginning is enough, and so it is of one that breaks off', async () => {
  let pieces = 0;
  async function* endless() {
    yield toBytes(PAGE);
    for (;;) {
      pieces += 1;
      yield new Uint8Array(100_000).fill(32);
    }
  }
  expect(await read({ body: endless })).toMatchObject({ title: 'Moss' });
  expect(pieces).toBe(6);
  async function* broken() {
    yield toBytes(PAGE);
    throw new Error('reset');
  }
  expect(await read({ body: broken })).toMatchObject({ title: 'Moss' });
});

const picture = { 'content-type': 'image/png', 'content-length': '9' };

test.each<[string, Reply, boolean]>([
  ['a picture', { headers: picture, body: '123456789' }, true],
  ['without a length', { headers: { 'content-type': 'image/png' } }, false],
  ['too long', { headers: { ...picture, 'content-length': '1048577' } }, false],
  ['too short', { headers: { ...picture, 'content-length': '7' } }, false],
  ['a drawing', { headers: { ...picture, 'content-type': 'image/svg+xml' } }, false],
])('as the picture of a page, %s is taken: %o %s', async (_title, reply, isTaken) => {
  const image = await fetchLinkPreviewImage(web({ [START]: reply }), START, signal);
  expect(image).toEqual(isTaken ? { data: toBytes('123456789'), contentType: 'image/png' } : null);
});
