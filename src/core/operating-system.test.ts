import { expect, test } from 'vitest';
import {
  isAudioNotificationSupported,
  isHideMenuBarSupported,
  isLinux,
  isMacOS,
  isNotificationGroupingSupported,
  isWindows,
  operatingSystem,
} from './operating-system';

test.each([
  ['win32', undefined, true],
  ['win32', '6.3.0', true],
  ['win32', '10.0.9600', true],
  ['win32', '10.0.19045', true],
  ['win32', '10.0.22000', false],
  ['linux', undefined, false],
  ['linux', '6.3.0', false],
])('on %s 10.0.19045, isWindows(%j) is %s', (platform, minVersion, expected) => {
  operatingSystem.fill({ platform, release: '10.0.19045' });
  expect(isWindows(minVersion)).toBe(expected);
  expect([isLinux(), isMacOS()]).toEqual([platform === 'linux', false]);
});

test.each([
  ['win32', '6.1.7601', { sound: false, grouping: false, hiding: true }],
  ['win32', '10.0.19045', { sound: true, grouping: true, hiding: true }],
  ['linux', '6.3.0', { sound: true, grouping: true, hiding: true }],
  ['darwin', '23.1.0', { sound: true, grouping: true, hiding: false }],
  ['freebsd', '14.0.0', { sound: false, grouping: true, hiding: true }],
])('what %s %s offers', (platform, release, expected) => {
  operatingSystem.fill({ platform, release });
  expect({
    sound: isAudioNotificationSupported(),
    grouping: isNotificationGroupingSupported(),
    hiding: isHideMenuBarSupported(),
  }).toEqual(expected);
});
