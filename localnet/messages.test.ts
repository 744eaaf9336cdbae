import { expect, test } from 'vitest';
import { MessageStore } from './messages';

test('large messages are handed out one by one, and keep nobody from the others', () => {
  const store = new MessageStore();
  const lengths = [9_000_000, 9_000_000, 10, 10];
  lengths.forEach((length, index) => {
    const data = 'a'.repeat(length);
    const expiration = Date.now() + 60_000;
    store.add({ hash: `${index}`, id: 'us', namespace: 0, data, timestamp: 0, expiration });
  });

  const hashesAfter = (lastHash: string) => store.after('us', 0, lastHash).map(({ hash }) => hash);
  expect([hashesAfter(''), hashesAfter('0'), hashesAfter('1')]).toEqual([['0'], ['1'], ['2', '3']]);
});
