import { defineConfig } from 'vitest/config';

export default defineConfig({
  test: {
    include: ['{src,localnet,tests,bench,scripts}/**/*.test.{ts,tsx}'],
    exclude: ['tests/road/**'],
    silent: 'passed-only',
  },
});
