import { defineConfig } from 'vitest/config';
import { lacksDisplay } from '../../scripts/setup.mjs';

export default defineConfig({
  test: {
    include: ['tests/road/**/*.test.{ts,mjs}'],
    globalSetup: ['tests/road/support/set-up.mjs'],
    setupFiles: ['tests/road/support/display.mjs'],
    // Windows on one screen would take each other's focus.
    fileParallelism: lacksDisplay,
    // Each starts browsers, whose processes fill a machine soon.
    maxWorkers: '70%',
    testTimeout: 600_000,
    hookTimeout: 600_000,
    silent: 'passed-only',
  },
});
