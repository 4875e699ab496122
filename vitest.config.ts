import { availableParallelism } from 'node:os';
import { defineConfig } from 'vitest/config';
import { closingLine } from './tools/closing-line.ts';

const inBrowser = ['test/app/**/*.test.ts', '**/*.browser.test.ts'];
/** What a test waits for comes late on a busy machine, and each second in which nothing runs counts. */
const patiently = { testTimeout: 300_000, hookTimeout: 300_000, expect: { poll: { timeout: 10_000 } } };

export default defineConfig({
  test: {
    // What a test provokes on purpose says something only when it fails.
    silent: 'passed-only',
    reporters: ['default', ...(process.env.CI ? [closingLine] : [])],
    projects: [
      {
        test: {
          name: 'parts',
          include: ['{src,ui,test,tools}/**/*.test.{ts,tsx}'],
          exclude: inBrowser,
          ...patiently,
          sequence: { groupOrder: 0 },
        },
      },
      {
        test: {
          name: 'browser',
          include: inBrowser,
          exclude: ['**/node_modules/**'],
          globalSetup: 'tools/pages.ts',
          // Pages that a test builds by itself are those of the application, too.
          env: { NODE_ENV: 'production' },
          ...patiently,
          // Each file starts a browser of its own, which keeps about one core busy, and more in its first seconds.
          maxWorkers: Math.max(2, Math.floor(availableParallelism() * 0.7)),
          sequence: { groupOrder: 1 },
        },
      },
    ],
  },
});
