/** Turns the sources into what a web view loads. */
import { cp, mkdir, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import moment from 'moment-timezone/moment-timezone-utils.js';
import { build } from 'vite';
import { fasterStart } from './fasterStart.mjs';
import { iconStyles } from './iconStyles.mjs';
import { importTypeScript } from './importTypeScript.mjs';
import { languageScript } from './languageScript.mjs';
import { toPreviewPage } from './previewPage.mjs';
import { findNewerStyles, findNewerSyntax } from './syntaxCheck.mjs';

const root = fileURLToPath(new URL('..', import.meta.url));

/** The start page accepts this engine and newer ones. */
const OLDEST_WEB_VIEW = 'chrome55';

/**
 * The scripts of the page in their order, but for `browser.js`, which is the second. The last one takes the place of the
 * app in `preview.html`.
 */
const CLASSIC_SCRIPTS = {
  library: 'platform/library.ts',
  platform: 'platform/platform.ts',
  app: 'src/main.ts',
  preview: 'src/preview.ts',
};

/**
 * The text library has one regular expression that the oldest web view cannot read; this is the same in older words.
 * @type {import('vite').Plugin}
 */
const olderRegExp = {
  name: 'older-regular-expression',
  transform: {
    filter: { id: /i18next/ },
    handler: (code) => ({ code: code.replace('/{.*}/s', '/{[^]*}/'), map: null }),
  },
};

/**
 * The date library knows all time zones until the year 2500. That is a third of the app; without the years that no
 * driver meets it is little.
 * @type {import('vite').Plugin}
 */
const fewerYears = {
  name: 'time-zones-of-fewer-years',
  transform: {
    order: 'pre',
    filter: { id: /moment-timezone.data.packed.latest\.json/ },
    handler(code) {
      const { zones, links, version } = JSON.parse(code);
      const all = { zones: zones.map(moment.tz.unpack), links, version };
      return { code: JSON.stringify(moment.tz.filterLinkPack(all, 1900, 2060)), map: null };
    },
  },
};

/** That the machine is slow is no fault of the sources. */
const checks = { bundlerTimings: false };

/**
 * @param {import('vite').BuildEnvironmentOptions} options
 * @returns {import('vite').InlineConfig}
 */
const config = (options) => ({
  configFile: false,
  root,
  publicDir: false,
  base: './',
  logLevel: 'warn',
  plugins: [olderRegExp, fewerYears, iconStyles, ...fasterStart],
  build: {
    target: OLDEST_WEB_VIEW,
    emptyOutDir: false,
    modulePreload: false,
    reportCompressedSize: false,
    chunkSizeWarningLimit: Number.POSITIVE_INFINITY,
    ...options,
    rolldownOptions: { checks, ...options.rolldownOptions },
  },
});

/**
 * Nobody reads the names of functions, and they are a tenth of the app.
 * @type {import('vite').Rolldown.MinifyOptions}
 */
const shorterNames = {
  mangle: { keepNames: { class: true, function: false } },
  compress: { target: OLDEST_WEB_VIEW, keepNames: { class: true, function: false } },
};

/** @param {string} outDir */
async function buildClassicScripts(outDir) {
  await Promise.all(
    Object.entries(CLASSIC_SCRIPTS).map(([name, entry]) =>
      build(
        config({
          outDir,
          sourcemap: true,
          rolldownOptions: {
            input: { [name]: join(root, entry) },
            // Error texts name classes.
            output: { format: 'iife', entryFileNames: '[name].js', keepNames: true, minify: shorterNames },
          },
        }),
      ),
    ),
  );
  for (const name of Object.keys(CLASSIC_SCRIPTS)) {
    const fault = findNewerSyntax(await readFile(join(outDir, `${name}.js`), 'utf8'));
    if (fault) throw new Error(`${name}.js does not run in the oldest web view: ${fault}`);
  }
}

/** A script for each language, since the app loads only those that somebody reads. */
async function buildLanguages(/** @type {string} */ outDir) {
  const folder = join(outDir, 'languages');
  await mkdir(folder, { recursive: true });
  /** @type {typeof import('../src/translations/defaultTranslations')} */
  const { allTexts } = await importTypeScript('src/translations/defaultTranslations.ts');
  for (const [language, texts] of Object.entries(allTexts))
    await writeFile(join(folder, `${language}.js`), languageScript(language, texts));
}

/** What configuration tools start from. Packages for phones leave it out, like the page and the script of the preview. */
async function buildDefaultSettings(/** @type {string} */ outDir) {
  /** @type {typeof import('../src/settings/defaultSettings')} */
  const { defaultSettings } = await importTypeScript('src/settings/defaultSettings.ts');
  const settings = JSON.parse(JSON.stringify(defaultSettings));
  // Whoever gives all of them back to his devices would send them to a back-end that is not his.
  delete settings.core.backendCommunication.backendUrl;
  await mkdir(outDir, { recursive: true });
  await writeFile(join(outDir, 'defaultSettings.json'), JSON.stringify(settings));
}

const inBrowserFolder = {
  entryFileNames: 'browser/[name].js',
  chunkFileNames: 'browser/[name].js',
  assetFileNames: 'browser/[name][extname]',
};

/**
 * Old web views skip these scripts, since they are modules; so they need not be lowered for them.
 *
 * Safari runs the script of a worker again when another one imports it. So what the worker of the databases loads later
 * is built by itself, with its own copy of what both need.
 */
async function buildBrowserPlugins(/** @type {string} */ outDir) {
  const options = { outDir, target: 'es2022', sourcemap: true };
  await Promise.all([
    build({
      ...config({
        ...options,
        rolldownOptions: {
          input: { browser: join(root, 'platform/browser/browser.ts') },
          output: { ...inBrowserFolder, format: 'es', entryFileNames: '[name].js', keepNames: true },
        },
      }),
      worker: {
        format: 'es',
        rolldownOptions: {
          checks,
          external: /\/privateDatabases$/,
          output: { ...inBrowserFolder, paths: () => 'browser/privateDatabases.js' },
        },
      },
    }),
    build(
      config({
        ...options,
        rolldownOptions: {
          input: join(root, 'platform/sqlite/privateDatabases.ts'),
          preserveEntrySignatures: 'strict',
          output: { ...inBrowserFolder, format: 'es' },
        },
      }),
    ),
  ]);
}

/** The page itself stays as it is: its scripts run in every web view, also in those that it refuses. */
async function buildPage(/** @type {string} */ outDir) {
  const source = join(root, 'src/startPage');
  await mkdir(outDir, { recursive: true });
  await cp(join(source, 'index.html'), join(outDir, 'index.html'));
  const page = await readFile(join(source, 'index.html'), 'utf8');
  await writeFile(join(outDir, 'preview.html'), toPreviewPage(page));
  for (const folder of ['images', 'media'])
    await cp(join(source, folder), join(outDir, folder), { recursive: true });
  await build(
    config({
      outDir,
      cssTarget: [OLDEST_WEB_VIEW, 'ios11'],
      rolldownOptions: {
        input: { app: join(source, 'styles/app.css') },
        output: {
          assetFileNames: ({ names: [name = ''] }) =>
            name.endsWith('.css') ? 'styles/[name][extname]' : 'images/[name][extname]',
        },
      },
    }),
  );
  const fault = findNewerStyles(await readFile(join(outDir, 'styles/app.css'), 'utf8'));
  if (fault) throw new Error(`The oldest web view does not know this style: ${fault}`);
}

/**
 * Writes over what an earlier build left, so that a page which is in use keeps working when a build fails.
 * @param {string} outDir
 */
export async function buildApp(outDir) {
  await Promise.all([
    buildPage(outDir),
    buildClassicScripts(outDir),
    buildLanguages(outDir),
    buildDefaultSettings(outDir),
    buildBrowserPlugins(outDir),
  ]);
}

/**
 * One module with all that it imports, as a script that puts its exports into a global variable.
 * @param {string} path from the folder of the project
 * @param {string} globalName
 * @returns {Promise<string>}
 */
export async function bundleModule(path, globalName) {
  const result = await build(
    config({
      write: false,
      minify: false,
      assetsInlineLimit: Number.POSITIVE_INFINITY,
      lib: { entry: join(root, path), formats: ['iife'], name: globalName },
    }),
  );
  const [{ output }] = /** @type {import('vite').Rolldown.RolldownOutput[]} */ (result);
  return output[0].code;
}
