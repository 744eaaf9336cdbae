/** Which operating system the program runs on. A page hears it from the main process. */
import { createHook } from './hook';

interface OperatingSystem {
  /** As Node.js names it. */
  readonly platform: string;
  readonly release: string;
}

export const operatingSystem = createHook<OperatingSystem>('operating system');

export function isMacOS(): boolean {
  return operatingSystem.get().platform === 'darwin';
}

export function isLinux(): boolean {
  return operatingSystem.get().platform === 'linux';
}

/** With a version, such as "10.0.19041", whether it is that one or a later one. */
export function isWindows(minVersion?: string): boolean {
  const { platform, release } = operatingSystem.get();
  return (
    platform === 'win32' &&
    (!minVersion || release.localeCompare(minVersion, 'en', { numeric: true }) >= 0)
  );
}

/** Of Windows, the first whose notifications sound and come together. */
const MIN_WINDOWS_VERSION = '8.0.0';

export const isAudioNotificationSupported = (): boolean =>
  isWindows(MIN_WINDOWS_VERSION) || isMacOS() || isLinux();

export const isNotificationGroupingSupported = (): boolean =>
  !isWindows() || isWindows(MIN_WINDOWS_VERSION);

/** On macOS the menu bar belongs to the system. */
export const isHideMenuBarSupported = (): boolean => !isMacOS();
