import { availableParallelism } from 'node:os';
import { defineConfig } from 'vitest/config';
import { getMemory } from './scripts/memory.mjs';

export default defineConfig({
  test: {
    // One core is for the test runner. Each worker needs up to half a gigabyte, and the runner and the browser need the
    // rest. There are at least two workers, because a single one starts again for each file, which takes much longer.
    maxWorkers: Math.max(2, Math.min(availableParallelism() - 1, Math.floor(getMemory()))),
    // A worker that needs more memory is replaced. The test runner ignores this setting in a project.
    vmMemoryLimit: '400MB',
    projects: [
      {
        // Otherwise, the test runner would search the app's page for packages, which these tests do not need.
        plugins: [
          {
            name: 'no-search-for-packages',
            configEnvironment: () => ({ optimizeDeps: { noDiscovery: true } }),
          },
          {
            // A single worker would run all files in the same global scope.
            name: 'worlds-of-their-own',
            configureVitest({ vitest, project }) {
              if (vitest.config.maxWorkers === 1) project.config.isolate = true;
            },
          },
        ],
        test: {
          name: 'unit',
          include: ['{src,platform,backend,scripts}/**/*.test.ts'],
          setupFiles: ['src/core/testing/equalTimes.ts'],
          environment: 'node',
          // Files have separate global scopes, but share the loaded tools. This saves two thirds of the loading time.
          pool: 'vmThreads',
          // Long limits, because many tests may run at the same time on a busy machine.
          testTimeout: 300_000,
          hookTimeout: 300_000,
          expect: { poll: { timeout: 60_000 } },
        },
      },
      {
        test: {
          name: 'browser',
          include: ['test/browser/**/*.test.ts'],
          environment: 'node',
          globalSetup: ['test/browser/globalSetup.ts'],
          // Long limits for slow machines. The steps of the tests have shorter ones, which find a page that hangs.
          testTimeout: 600_000,
          hookTimeout: 300_000,
          // Tests leave nothing behind in their process, so they can share it and load the tools only once.
          isolate: false,
          expect: { poll: { timeout: 120_000 } },
        },
      },
    ],
  },
});
