import { PassThrough } from 'node:stream';
import { expect, test } from 'vitest';
import { connectToBrowser, navigate } from './browser-connection';

const URL = 'http://mivra.localhost/main.html';

test('a page counts as open once it has the new address, though no event tells of it', async () => {
  const [toBrowser, fromBrowser] = [new PassThrough(), new PassThrough()];
  const answers = [
    { error: { message: 'Cannot find default execution context' } },
    { result: { result: { value: false } } },
    { result: { result: { value: true } } },
  ];
  toBrowser.setEncoding('utf8').on('data', (text: string) => {
    const { id, method } = JSON.parse(text.slice(0, -1));
    const answer = method === 'Runtime.evaluate' ? answers.shift() : { result: {} };
    fromBrowser.write(`${JSON.stringify({ id, ...answer })}\0`);
  });
  await navigate(connectToBrowser(toBrowser, fromBrowser), URL);
  expect(answers).toEqual([]);
}, 5000);
