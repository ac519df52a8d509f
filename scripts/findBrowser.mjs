/** Finds the browser for the browser tests, and installs one where that is ours to do. */
import { spawnSync } from 'node:child_process';
import { accessSync, constants, readFileSync } from 'node:fs';
import { delimiter, join } from 'node:path';

const NAMES = [
  'chromium',
  'chromium-browser',
  'google-chrome',
  'google-chrome-stable',
  'chrome',
  'microsoft-edge',
  'microsoft-edge-stable',
  'msedge',
];

/** @param {string} file */
function isExecutable(file) {
  try {
    accessSync(file, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}

function findBrowser() {
  if (process.env.CHROME_PATH) return process.env.CHROME_PATH;
  const ending = process.platform === 'win32' ? '.exe' : '';
  const folders = (process.env.PATH ?? '').split(delimiter).filter(Boolean);
  return NAMES.flatMap((name) => folders.map((folder) => join(folder, name + ending))).find(isExecutable);
}

function isRootOnDebian() {
  try {
    return process.getuid?.() === 0 && /^ID=debian$/m.test(readFileSync('/etc/os-release', 'utf8'));
  } catch {
    return false;
  }
}

function installChromium() {
  console.log('Installing Chromium …');
  // Another installation may be running.
  const aptGet = 'apt-get -qq -o DPkg::Lock::Timeout=600';
  spawnSync(`${aptGet} update && ${aptGet} install --no-install-recommends -y chromium fonts-liberation`, {
    shell: true,
    env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
    stdio: ['ignore', 'ignore', 'inherit'],
  });
}

/** @returns {string} the browser's program */
export function requireBrowser() {
  if (!findBrowser() && isRootOnDebian()) installChromium();
  const browser = findBrowser();
  if (browser) return browser;
  throw new Error(
    'The browser tests need Chromium, Chrome or Edge: install one, or name its program in CHROME_PATH.',
  );
}
