/** What tests of page code find around them, as soon as they load it: a main process with a database. */
import { afterAll, vi } from 'vitest';

vi.mock('../../src/shell/page/connection', () => import('./page-connection'));

// What still goes on when a file is through may log, and its process ends with an error while it hands that on.
afterAll(() => {
  for (const method of ['debug', 'info', 'log', 'warn', 'error'] as const) {
    console[method] = () => {};
  }
});
