import { once } from 'node:events';
import { mkdir, mkdtemp, rm, symlink, writeFile } from 'node:fs/promises';
import http from 'node:http';
import { connect as connectTcp } from 'node:net';
import os from 'node:os';
import path from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { WebSocket } from 'ws';
import { ORIGIN, SECRET_HEADER } from '../origin';
import { COOKIE_NAME, type PageServer, startPageServer } from './page-server';

const COOKIE = 'c'.repeat(64);
const SECRET = 's'.repeat(64);
/** What a window of ours sends. */
const OURS = {
  host: 'mivra.localhost',
  origin: ORIGIN,
  cookie: `${COOKIE_NAME}=${COOKIE}`,
  [SECRET_HEADER]: SECRET,
};

let folder: string;
let server: PageServer;

beforeAll(async () => {
  folder = await mkdtemp(path.join(os.tmpdir(), 'page-server-'));
  const pages = path.join(folder, 'pages');
  await mkdir(pages);
  await writeFile(path.join(pages, 'main.html'), 'the main page');
  await writeFile(path.join(folder, 'outside.html'), 'none of the pages');
  await symlink('../outside.html', path.join(pages, 'link.html'));
  server = await startPageServer(pages, { cookie: COOKIE, proof: 'p' });
  server.clients.set(SECRET, {
    answerSync: (name, args) => ({ name, args }),
    connect: socket => socket.send('welcome'),
  });
});

afterAll(async () => {
  server.close();
  await rm(folder, { recursive: true });
});

function ask(method: string, target: string, headers: http.OutgoingHttpHeaders, body?: string) {
  return new Promise<{ status?: number; text: string }>((resolve, reject) => {
    const options = { port: server.port, host: '127.0.0.1', method, path: target, headers };
    http
      .request(options, async response => {
        const text = (await response.setEncoding('utf8').toArray()).join('');
        resolve({ status: response.statusCode, text });
      })
      .on('error', reject)
      .end(body);
  });
}

function connect(headers: Record<string, string>, secret: string): Promise<string> {
  const { [SECRET_HEADER]: _, ...handshake } = headers;
  const socket = new WebSocket(`ws://127.0.0.1:${server.port}`, secret, { headers: handshake });
  return new Promise(resolve => {
    socket.on('message', data => {
      socket.close();
      resolve(String(data));
    });
    socket.on('error', error => resolve(error.message));
  });
}

const call = JSON.stringify(['getTranslations', [1]]);

test('our windows get files, answers and a connection', async () => {
  expect(await ask('GET', '/main.html?locale=en', OURS)).toEqual({
    status: 200,
    text: 'the main page',
  });
  const answer = await ask('POST', '/message', OURS, call);
  expect(JSON.parse(answer.text)).toEqual({ name: 'getTranslations', args: [1] });
  expect(await connect(OURS, SECRET)).toBe('welcome');
});

test.each([
  ['without our cookie', { cookie: undefined }],
  ['with the cookie of another start', { cookie: `${COOKIE_NAME}=${'d'.repeat(64)}` }],
  ['with a foreign origin', { origin: 'http://127.0.0.1' }],
  ['with a foreign host', { host: 'evil.example' }],
  ['with the bare address as host', { host: undefined }],
])('a caller %s gets nothing', async (_, change) => {
  const headers = Object.fromEntries(
    Object.entries({ ...OURS, ...change }).filter(([, value]) => value !== undefined),
  ) as Record<string, string>;
  expect(await ask('GET', '/main.html', headers)).toMatchObject({ status: 403 });
  expect(await ask('POST', '/message', headers, call)).toMatchObject({ status: 403 });
  expect(await connect(headers, SECRET)).toContain('403');
});

test('a caller who breaks off disturbs nobody', async () => {
  for (let times = 0; times < 10; times += 1) {
    const socket = connectTcp(server.port, '127.0.0.1');
    await once(socket, 'connect');
    socket.write('GET / HTTP/1.1\r\nHost: a\r\nConnection: Upgrade\r\nUpgrade: websocket\r\n\r\n');
    socket.resetAndDestroy();
  }
  // An error that nobody catches would end the program, as it fails the test run.
  expect(await connect(OURS, SECRET)).toBe('welcome');
});

test('without the secret of a window no message passes', async () => {
  const headers = { ...OURS, [SECRET_HEADER]: 'x'.repeat(64) };
  expect(await ask('POST', '/message', headers, call)).toMatchObject({ status: 403 });
  expect(await connect(OURS, 'x'.repeat(64))).toContain('403');
});

test('an escaped question mark ends the path, too', async () =>
  expect(await ask('GET', '/main.html%3Flocale=en', OURS)).toMatchObject({ status: 200 }));

test.each([
  '/../outside.html',
  '/%2e%2e/outside.html',
  '/..%2foutside.html',
  '/link.html',
  '/missing.html',
  '/%zz/main.html',
])('%s is no page', async target =>
  expect(await ask('GET', target, OURS)).toMatchObject({ status: 404 }),
);
