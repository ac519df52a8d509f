/** Finds the browsers for the browser tests, and installs them where that is ours to do. */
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

/** @param {string[]} names */
function findProgram(names) {
  const ending = process.platform === 'win32' ? '.exe' : '';
  const folders = (process.env.PATH ?? '').split(delimiter).filter(Boolean);
  return names.flatMap((name) => folders.map((folder) => join(folder, name + ending))).find(isExecutable);
}

const findBrowser = () => process.env.CHROME_PATH || findProgram(NAMES);

const processor = process.arch === 'arm64' ? 'aarch64' : 'x86_64';
const webKit = `/usr/lib/${processor}-linux-gnu/webkit2gtk-4.1/MiniBrowser`;

/** Those that the app also has to start in: how each is found, and its packages. */
const OTHERS = {
  /** What Ubuntu has as "firefox" sees no temporary folders. */
  Firefox: { find: () => findProgram(['firefox-esr']), packages: 'firefox-esr' },
  /** The engine of Safari. It needs a screen. */
  WebKit: {
    find: () => (findProgram(['xvfb-run']) && isExecutable(webKit) ? webKit : undefined),
    packages: 'libwebkit2gtk-4.1-0 xvfb xauth',
  },
};

function isRootOnDebian() {
  try {
    return process.getuid?.() === 0 && /^ID=debian$/m.test(readFileSync('/etc/os-release', 'utf8'));
  } catch {
    return false;
  }
}

/** @param {string} name @param {string} packages */
function install(name, packages) {
  console.log(`Installing ${name} …`);
  // Another installation may be running.
  const aptGet = 'apt-get -qq -o DPkg::Lock::Timeout=600';
  spawnSync(`${aptGet} update && ${aptGet} install --no-install-recommends -y ${packages}`, {
    shell: true,
    env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
    stdio: ['ignore', 'ignore', 'inherit'],
  });
}

/** @returns {string} the browser's program */
export function requireBrowser() {
  if (!findBrowser() && isRootOnDebian()) install('Chromium', 'chromium fonts-liberation');
  const browser = findBrowser();
  if (browser) return browser;
  throw new Error(
    'The browser tests need Chromium, Chrome or Edge: install one, or name its program in CHROME_PATH.',
  );
}

/**
 * @param {keyof typeof OTHERS} name
 * @returns {string | undefined} its program, where it is installed
 */
export const findOtherBrowser = (name) => OTHERS[name].find();

/** The tests do without one that cannot be had. */
export function installOtherBrowsers() {
  for (const [name, { find, packages }] of Object.entries(OTHERS)) {
    if (!find() && isRootOnDebian()) install(name, packages);
    if (!find()) console.warn(`Whether the app starts in ${name} is not tested: that needs ${packages}.`);
  }
}
