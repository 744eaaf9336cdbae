import { PassThrough } from 'node:stream';
import { expect, test, vi } from 'vitest';
import { sleepFor } from '../../core/promises';
import { connectToBrowser, whenRead } from './browser-connection';

const URL = 'http://mivra.localhost/main.html';

/** A browser that answers each command as told. */
function connect(answer: (method: string) => object | undefined) {
  const [toBrowser, fromBrowser] = [new PassThrough(), new PassThrough()];
  toBrowser.setEncoding('utf8').on('data', (text: string) => {
    const { id, method } = JSON.parse(text.slice(0, -1));
    fromBrowser.write(`${JSON.stringify({ id, ...answer(method) })}\0`);
  });
  return connectToBrowser(toBrowser, fromBrowser);
}

test('a page counts as open once it has the new address, though no event tells of it', async () => {
  const answers = [
    { error: { message: 'Cannot find default execution context' } },
    { result: { result: { value: false } } },
    { result: { result: { value: true } } },
  ];
  const browser = connect(method =>
    method === 'Runtime.evaluate' ? answers.shift() : { result: {} },
  );
  await whenRead(browser, URL);
  expect(answers).toEqual([]);
});

test('a window that closes while its page loads is asked no more', async () => {
  const answer = vi.fn((method: string) =>
    method === 'Runtime.evaluate'
      ? { error: { message: 'Session with given id not found.' } }
      : { result: { sessionId: '1' } },
  );
  const session = await connect(answer).attach('window');
  whenRead(session, URL);
  await expect.poll(() => answer).toHaveBeenCalledWith('Runtime.evaluate');
  session.end();
  await sleepFor(50);
  answer.mockClear();
  await sleepFor(50);
  expect(answer).not.toHaveBeenCalled();
});
