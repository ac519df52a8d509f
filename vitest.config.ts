import { defineConfig } from 'vitest/config';

export default defineConfig({
  test: {
    projects: [
      {
        test: {
          name: 'unit',
          include: ['{src,platform,backend,scripts}/**/*.test.ts'],
          environment: 'node',
          // Many may run at once.
          testTimeout: 20_000,
        },
      },
      {
        test: {
          name: 'browser',
          include: ['test/browser/**/*.test.ts'],
          environment: 'node',
          globalSetup: ['test/browser/globalSetup.ts'],
          testTimeout: 60_000,
          hookTimeout: 120_000,
          // Nothing of a test stays in its process, and the tools are loaded once.
          isolate: false,
          expect: { poll: { timeout: 10_000 } },
        },
      },
    ],
  },
});
