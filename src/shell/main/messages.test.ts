import { expect, test, vi } from 'vitest';
import { createMessageRouter } from './messages';
import type { AppWindow } from './shell';

test('a message that nothing answers fails only if it wants an answer', () => {
  const router = createMessageRouter();
  const window = { page: 'main' } as AppWindow;
  const warn = vi.spyOn(console, 'warn').mockReturnValue();
  for (const _time of [1, 2]) {
    router.deliver(window, 'askForMediaAccess', []);
  }
  expect(warn).toHaveBeenCalledExactlyOnceWith(
    'Nothing here answers the message "askForMediaAccess"',
  );
  expect(() => router.call(window, 'getStartInTray', [])).toThrow('cannot call');
});
