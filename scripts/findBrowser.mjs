/** Finds the browsers for the tests. As root on Debian, it also installs missing ones. */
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

/** Other browsers in which the app must start: how to find them, and their Debian packages. */
const OTHERS = {
  /** Only "firefox-esr", because the "firefox" of Ubuntu cannot read temporary folders. */
  Firefox: { find: () => findProgram(['firefox-esr']), packages: 'firefox-esr' },
  /** The engine of Safari. It needs a screen, which `xvfb-run` provides. */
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
  // Waits for up to ten minutes if another installation is running.
  const aptGet = 'apt-get -qq -o DPkg::Lock::Timeout=600';
  spawnSync(`${aptGet} update && ${aptGet} install --no-install-recommends -y ${packages}`, {
    shell: true,
    env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
    stdio: ['ignore', 'ignore', 'inherit'],
  });
}

/**
 * Finds the browser for the tests. Installs one if possible, and throws if there is still none.
 * @returns {string} the path of its program
 */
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
 * @returns {string | undefined} the path of its program, if it is installed
 */
export const findOtherBrowser = (name) => OTHERS[name].find();

/** Installs missing browsers if possible. Tests in browsers that are still missing are skipped. */
export function installOtherBrowsers() {
  for (const [name, { find, packages }] of Object.entries(OTHERS)) {
    if (!find() && isRootOnDebian()) install(name, packages);
    if (!find()) console.warn(`Whether the app starts in ${name} is not tested: that needs ${packages}.`);
  }
}
