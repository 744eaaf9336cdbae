import { defineConfig } from 'vitest/config';

export default defineConfig({
  test: {
    include: ['{src,localnet,tests,bench,scripts}/**/*.test.{ts,tsx}'],
    exclude: ['tests/road/**'],
    // For tests that hang. A busy machine must not fail the others.
    testTimeout: 60_000,
    hookTimeout: 60_000,
    silent: 'passed-only',
  },
});
