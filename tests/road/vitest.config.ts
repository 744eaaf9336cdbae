import { defineConfig } from 'vitest/config';

export default defineConfig({
  test: {
    include: ['tests/road/**/*.test.ts'],
    globalSetup: ['tests/road/support/set-up.mjs'],
    // Windows share one display and one focus.
    fileParallelism: false,
    testTimeout: 60_000,
    hookTimeout: 60_000,
    silent: 'passed-only',
  },
});
