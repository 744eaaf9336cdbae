import { act, screen } from '@testing-library/react';
import { beforeEach, expect, test, vi } from 'vitest';
import { render } from '../../../tests/support/render';
import { Timestamp } from './Timestamp';

/** A full minute. */
const NOW = 1_699_999_980_000;
const SECOND = 1000;
const MINUTE = 60 * SECOND;
const HOUR = 60 * MINUTE;
const DAY = 24 * HOUR;

beforeEach(() => {
  vi.useFakeTimers({ now: NOW });
});

test.each([
  [-HOUR, 'a few seconds ago'],
  [44 * SECOND, 'a few seconds ago'],
  [45 * SECOND, 'a min ago'],
  [5 * MINUTE, '5 mins ago'],
  [44 * MINUTE, '44 mins ago'],
  [45 * MINUTE, 'an hour ago'],
  [3 * HOUR, '3 hours ago'],
  [22 * HOUR, 'a day ago'],
  [2 * DAY, '2 days ago'],
  [60 * DAY, '2 months ago'],
  [400 * DAY, 'a year ago'],
])('%i ms later it reads "%s"', (age, text) => {
  render(<Timestamp timestamp={NOW - age} relativeFromNow />);
  expect(screen.getByText(text)).toBeTruthy();
});

test('a label ages while it shows', () => {
  render(<Timestamp timestamp={NOW - 5 * MINUTE} relativeFromNow />);
  act(() => vi.advanceTimersByTime(MINUTE));
  expect(screen.getByText('6 mins ago')).toBeTruthy();
});

test('the same moment reads the same in two places, whenever each was drawn', () => {
  const moment = <Timestamp timestamp={NOW - 5 * MINUTE} relativeFromNow />;
  render(moment);
  act(() => vi.advanceTimersByTime(40 * SECOND));
  render(moment);
  expect(screen.getAllByText('6 mins ago')).toHaveLength(2);
});

test.each([1, 16, 31, 59])('no minute is lost or added %i s after a full one', seconds => {
  vi.setSystemTime(NOW + seconds * SECOND);
  render(<Timestamp timestamp={Date.now() - MINUTE} relativeFromNow />);
  render(<Timestamp timestamp={Date.now() - 5 * MINUTE} relativeFromNow />);
  expect(screen.getByText('a min ago')).toBeTruthy();
  expect(screen.getByText('5 mins ago')).toBeTruthy();
});

test('without a time there is nothing', () => {
  const { container } = render(<Timestamp timestamp={0} />);
  expect(container.querySelector('time')).toBeNull();
});
