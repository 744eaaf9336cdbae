/** The choices for disappearing messages and how they are called. */
import { formatDuration, intervalToDuration } from 'date-fns';
import type { TranslationKey } from '../../core/page-globals';
import type { TimerOption } from '../../state/timer-options';

/** By their seconds, in the order in which they are offered. */
const NAME_KEYS = new Map([
  [0, 'timerOption_0_seconds'],
  [604_800, 'timerOption_1_week'],
  [86_400, 'timerOption_1_day'],
  [43_200, 'timerOption_12_hours'],
  [21_600, 'timerOption_6_hours'],
  [3600, 'timerOption_1_hour'],
  [1800, 'timerOption_30_minutes'],
  [300, 'timerOption_5_minutes'],
  [60, 'timerOption_1_minute'],
  [30, 'timerOption_30_seconds'],
  [10, 'timerOption_10_seconds'],
  [5, 'timerOption_5_seconds'],
] as const satisfies [number, TranslationKey][]);

type NameKey = typeof NAME_KEYS extends Map<number, infer Key> ? Key : never;

const findKey = (seconds: number) => (NAME_KEYS as ReadonlyMap<number, NameKey>).get(seconds);

function getName(seconds = 0): string {
  const key = findKey(seconds);
  return key ? i18n(key) || nameDuration(seconds) : `${seconds} seconds`;
}

/** For a language that lacks the name. */
const nameDuration = (seconds: number) =>
  formatDuration(intervalToDuration({ start: 0, end: seconds * 1000 }));

function getAbbreviated(seconds = 0): string {
  const key = findKey(seconds);
  return key ? i18n(`${key}_abbreviated`) : `${seconds}s`;
}

function getTimerSecondsWithName(): TimerOption[] {
  return [...NAME_KEYS.keys()].map(value => ({ name: getName(value), value }));
}

export const ExpirationTimerOptions = { getName, getAbbreviated, getTimerSecondsWithName };

/** How often a countdown of this length is drawn anew. All in milliseconds. */
export function getIncrement(length: number): number {
  if (length < 0) {
    return 1000;
  }
  return length <= 60_000 ? 500 : Math.ceil(length / 12);
}

/** The name of the icon that shows how much of a countdown is left, from "timer00" to "timer60". */
export function getTimerBucketIcon(expiration: number, length: number): `timer${string}` {
  const delta = expiration - Date.now();
  if (delta < 0) {
    return 'timer60';
  }
  if (delta > length) {
    return 'timer00';
  }
  const bucket = Math.round((delta / length) * 12);
  return `timer${String(bucket * 5).padStart(2, '0')}`;
}
