/** Installs the npm packages of the project that are missing. */
import { spawnSync } from 'node:child_process';
import { readFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';

const root = fileURLToPath(new URL('..', import.meta.url));

/** @param {string} lockFile */
const packagesIn = (lockFile) => JSON.parse(readFileSync(`${root}/${lockFile}`, 'utf8')).packages;

function isComplete() {
  try {
    const installed = packagesIn('node_modules/.package-lock.json');
    return Object.entries(packagesIn('package-lock.json')).every(
      // The empty path is the project itself. Optional packages are for other operating systems or processors.
      ([path, { version, optional }]) => !path || optional || installed[path]?.version === version,
    );
  } catch {
    return false;
  }
}

export function installMissing() {
  const [major = 0, minor = 0] = process.versions.node.split('.').map(Number);
  if (major < 20 || (major === 20 && minor < 19)) {
    console.error(`This project needs Node.js 20.19 or later; this is ${process.versions.node}.`);
    process.exit(1);
  }
  if (isComplete()) return;
  console.log('Installing packages …');
  // Needs a shell, because npm is no executable file on Windows.
  const { status } = spawnSync('npm ci --loglevel=error', {
    cwd: root,
    shell: true,
    stdio: ['ignore', 'ignore', 'inherit'],
  });
  if (status !== 0) {
    console.error('The packages could not be installed.');
    process.exit(1);
  }
}
