import { expect, test } from 'vitest';
import { isLinux, isMacOS, isWindows, operatingSystem } from './operating-system';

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
