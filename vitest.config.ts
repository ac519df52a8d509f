import { availableParallelism } from 'node:os';
import { defineConfig } from 'vitest/config';
import { getMemory } from './scripts/memory.mjs';

export default defineConfig({
  test: {
    // One core is for the tool. Each worker takes up to half a gigabyte, the tool and the browser the rest. A single
    // worker begins anew for each file, and takes much longer.
    maxWorkers: Math.max(2, Math.min(availableParallelism() - 1, Math.floor(getMemory()))),
    // Only here, not in a project, does the tool obey it: a worker that has grown so far is replaced.
    vmMemoryLimit: '400MB',
    projects: [
      {
        // The page of the app is no part of these tests; the tool would look through it for packages to prepare.
        plugins: [
          {
            name: 'no-search-for-packages',
            configEnvironment: () => ({ optimizeDeps: { noDiscovery: true } }),
          },
          {
            // A single worker would get all files at once, and run them in one world.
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
          // Each file has a world of its own, but the tools are loaded once: a third of the work.
          pool: 'vmThreads',
          // Many may run at once, on a machine that is busy with other things.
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
          // A page that hangs is found by the limits of each step; a slow machine may take its time.
          testTimeout: 600_000,
          hookTimeout: 300_000,
          // Nothing of a test stays in its process, and the tools are loaded once.
          isolate: false,
          expect: { poll: { timeout: 120_000 } },
        },
      },
    ],
  },
});
