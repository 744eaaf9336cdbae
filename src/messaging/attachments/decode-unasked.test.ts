import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { openTestAccount, type TestAccount } from '../../../tests/support/account';
import { Storage } from '../../data/item-store';
import { getAllItems } from '../../data/items';
import { decodeUnasked, endDecoding } from './decode-unasked';

const bomb = new Blob(['bomb']);
const photo = new Blob(['photo']);
const REFUSAL = 'not decoded again';

let us: TestAccount;

beforeEach(async () => {
  us = await openTestAccount();
});
afterEach(() => {
  vi.useRealTimers();
  us.database.end();
});

/** What the next start finds if the program ends while it decodes this. */
async function readItemsWhileDecoding(content: Blob) {
  return decodeUnasked(content, getAllItems);
}

test('what ended the program is never decoded again, whatever else is', async () => {
  for (const { id, value } of await readItemsWhileDecoding(bomb)) {
    await Storage.put(id, value);
  }
  const decode = vi.fn(async () => 'decoded');
  await expect(decodeUnasked(new Blob(['bomb']), decode)).rejects.toThrow(REFUSAL);
  expect(decode).not.toHaveBeenCalled();
  expect(await decodeUnasked(photo, decode)).toBe('decoded');
  expect(await decodeUnasked(photo, decode)).toBe('decoded');
});

test('one that cannot be read may come again', async () => {
  const fail = () => Promise.reject(new Error('no picture'));
  await expect(decodeUnasked(photo, fail)).rejects.toThrow('no picture');
  await expect(decodeUnasked(photo, fail)).rejects.toThrow('no picture');
});

test('one that takes too long holds up the next for half a minute, once', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const decode = vi.fn(() => new Promise(() => {}));
  const endless = decodeUnasked(bomb, decode);
  const next = decodeUnasked(photo, async () => 'decoded');
  await vi.waitFor(() => expect(decode).toHaveBeenCalled());
  vi.advanceTimersByTime(31_000);
  await expect(endless).rejects.toThrow('timed out');
  expect(await next).toBe('decoded');
  await expect(decodeUnasked(bomb, decode)).rejects.toThrow(REFUSAL);
});

test('a user who ends the program blames no content', async () => {
  await decodeUnasked(photo, async () => {
    await endDecoding();
    expect(await getAllItems()).toEqual([{ id: 'harmfulContents', value: [] }]);
  });
});
