import { beforeAll, describe, expect, test, vi } from 'vitest';
import { measureWork } from '../../tests/support/cpu-time';
import { configureRedaction, redactAll, redactAttachmentUrl } from './redact';

const ID = 'ab'.repeat(32);

beforeAll(() =>
  configureRedaction('/opt/my app', undefined, ['/home/ann', '/home/ann/.config/mivra-bob', '/']),
);

describe('redactAll', () => {
  test.each([
    [`${ID} c7${ID} end`, '[REDACTED] [REDACTED] end'],
    [`ff${ID}`, `ff${ID}`],
    ['from http://a.example:81/x?y=1 https://b.example end', 'from [REDACTED] [REDACTED] end'],
    ['at https://rooms.foundation/main', 'at [REDACTED]'],
    ['10.0.0.1 and 127.0.12.1:22021', '[REDACTED] and [REDACTED]:22021'],
    ['group(abcdef)', 'group([REDACTED]def)'],
    ['group(ab\r\nc\n)', 'group([REDACTED]abc)'],
    [`group(c7${ID})`, 'group([REDACTED]ED])'],
    ['/opt/my app/whatever', '[REDACTED]/whatever'],
    ['\\opt\\my app\\whatever', '[REDACTED]\\whatever'],
    ['file:///opt/my%20app/main.js', 'file://[REDACTED]/main.js'],
    ['/home/ann/.config/mivra-bob/logs', '[REDACTED]/logs'],
    ['/home/ann/Downloads', '[REDACTED]/Downloads'],
  ])('%j becomes %j', (text, redacted) => expect(redactAll(text)).toBe(redacted));

  test('hides a Windows folder inside JSON', async () => {
    vi.resetModules();
    const redact = await import('./redact');
    redact.configureRedaction('C:\\Program Files\\Mivra', undefined);
    expect(redact.redactAll('{"path":"C:\\\\Program Files\\\\Mivra\\\\x"}')).toBe(
      '{"path":"[REDACTED]\\\\x"}',
    );
  });

  test('takes no time for a text that was made to cost some', () => {
    const text = 'group('.repeat(50_000);
    expect(measureWork(() => expect(redactAll(text)).toBe(text))).toBeLessThan(1000);
  });

  test('refuses anything but a text', () => {
    expect(() => redactAll(undefined as unknown as string)).toThrow("'text' must be a string");
  });

  test('is off for development instances', async () => {
    vi.resetModules();
    const redact = await import('./redact');
    redact.configureRedaction('/opt/app', 'devprod1');
    expect(redact.redactAll(`/opt/app ${ID}`)).toBe(`/opt/app ${ID}`);
  });
});

test.each([
  ['https://files.test/file/7?key=abc#top', 'https://files.test/file/7#top'],
  ['blob:http://mivra.localhost/1-2', 'blob:http://mivra.localhost/1-2'],
  ['recording', '[REDACTED]'],
])('of the address %j a log gets %j', (address, redacted) =>
  expect(redactAttachmentUrl(address)).toBe(redacted),
);
