import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import messages from '../../../_locales/en/messages.json';
import { setupi18n } from '../../core/i18n';
import { ExpirationTimerOptions, getIncrement, getTimerBucketIcon } from './timer-choices';

beforeEach(() => {
  vi.useFakeTimers();
  globalThis.i18n = setupi18n('en', messages);
});
afterEach(() => {
  vi.useRealTimers();
});

test('the choices, and how other timers are called', () => {
  const options = ExpirationTimerOptions.getTimerSecondsWithName();
  expect(options.map(({ name, value }) => `${value}: ${name}`).join(', ')).toBe(
    '0: OFF, 604800: 1 Week, 86400: 1 Day, 43200: 12 Hours, 21600: 6 Hours, 3600: 1 Hour, ' +
      '1800: 30 Min, 300: 5 Min, 60: 1 Min, 30: 30 Sec, 10: 10 Sec, 5: 5 Sec',
  );
  const { getName, getAbbreviated } = ExpirationTimerOptions;
  expect([getName(45), getAbbreviated(3600), getAbbreviated(45)]).toEqual([
    '45 seconds',
    '1h',
    '45s',
  ]);
});

test('a language without a name for a timer has a wording still', () => {
  const { timerOption_12_hours: _missing, ...others } = messages;
  globalThis.i18n = setupi18n('xx', others);
  expect(ExpirationTimerOptions.getName(43_200)).toBe('12 hours');
});

test.each([
  [-1, 1000],
  [0, 500],
  [60_000, 500],
  [120_000, 10_000],
  [120_001, 10_001],
])('a countdown of %i ms is drawn anew each %i', (length, increment) => {
  expect(getIncrement(length)).toBe(increment);
});

test.each([
  [-1000, 'timer60'],
  [0, 'timer00'],
  [1000 / 12, 'timer05'],
  [500, 'timer30'],
  [1000, 'timer60'],
  [1001, 'timer00'],
])('with %f of 1000 ms left the icon is %s', (left, icon) => {
  expect(getTimerBucketIcon(Date.now() + left, 1000)).toBe(icon);
});
