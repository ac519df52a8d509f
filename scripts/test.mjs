/**
 * Checks types and style, and runs all tests. With arguments, it only runs the tests that they name:
 * `npm test -- test/browser/start.test.ts`
 */
import { spawnSync } from 'node:child_process';
import { fileURLToPath } from 'node:url';
import { installOtherBrowsers, requireBrowser } from './findBrowser.mjs';
import { installMissing } from './install.mjs';
import { warnOfLittleMemory } from './memory.mjs';

/**
 * @param {string} program
 * @param {string[]} [args] if missing, `program` is a command for the shell, which also finds npm on Windows
 */
function run(program, args) {
  const { status } = spawnSync(program, args ?? [], {
    shell: !args,
    cwd: fileURLToPath(new URL('..', import.meta.url)),
    stdio: ['ignore', 'inherit', 'inherit'],
  });
  if (status !== 0) process.exit(status ?? 1);
}

const chosen = process.argv.slice(2);
installMissing();
try {
  requireBrowser();
} catch (error) {
  console.error(error instanceof Error ? error.message : error);
  process.exit(1);
}
if (chosen.length === 0) {
  installOtherBrowsers();
  warnOfLittleMemory('The whole test', 3);
  run('npm run --silent check');
}
run(process.execPath, ['node_modules/vitest/vitest.mjs', 'run', '--reporter=minimal', ...chosen]);
