import { expect, test } from 'vitest';
import type { MediaItem } from '../../../state/conversations';
import { groupMediaItemsByDate } from './group-by-date';

const at = (time: string) => Date.parse(`${time}Z`);
const itemOf = (time: string) => ({ messageTimestamp: at(time), messageId: time }) as MediaItem;

/** What each section is called, and holds. */
const group = (now: string, times: readonly string[]) =>
  groupMediaItemsByDate(at(now), times.map(itemOf)).map(({ mediaItems, ...section }) => [
    Object.values(section).join(' '),
    ...mediaItems.map(({ messageId }) => messageId),
  ]);

test('what was shared stands in sections, the newest first', () => {
  const sections = [
    ['today', '2018-04-12T12:00', '2018-04-12T00:01'],
    ['yesterday', '2018-04-11T23:59'],
    ['thisWeek', '2018-04-09T00:01'],
    ['thisMonth', '2018-04-08T23:59', '2018-04-01T00:01'],
    ['yearMonth 2018 2', '2018-03-31T23:59', '2018-03-01T14:00'],
    ['yearMonth 2011 1', '2011-02-28T23:59', '2011-02-01T10:00'],
  ];
  const times = sections.flatMap(([, ...times]) => times);
  expect(group('2018-04-12T18:00', times.toReversed())).toEqual(sections);
});

test.each([
  ['the day before the first of a month that is a Monday', '2018-10-01T18:00', '2018-09-30T12:00'],
  ['the first moment of today', '2018-04-12T18:00', '2018-04-12T00:00'],
])('%s is yesterday', (_day, now, time) => {
  expect(group(now, [time])).toEqual([['yesterday', time]]);
});
