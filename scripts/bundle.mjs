/** Builds the files that a web view loads. */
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

/** The oldest engine that the start page accepts. */
const OLDEST_WEB_VIEW = 'chrome55';

/**
 * The scripts of the start page, in this order. `browser.js` is loaded after the first one, and built separately. In
 * `preview.html`, the last one replaces `app.js`.
 */
const CLASSIC_SCRIPTS = {
  library: 'platform/library.ts',
  platform: 'platform/platform.ts',
  app: 'src/main.ts',
  preview: 'src/preview.ts',
};

/**
 * The text library contains a regular expression that the oldest web view cannot parse. This replaces it with an
 * equivalent one.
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
 * The data of the date library for all time zones until 2500 would be a third of the app. This leaves out the years
 * that no driver needs.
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

/** Turns off warnings about slow builds, which only mean that the machine is slow. */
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
 * Function names are shortened, because they would be a tenth of the app and nothing uses them.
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
            // The names of classes stay, because error messages contain them.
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

/** Builds a script for each language, because the app only loads the languages that it shows. */
async function buildLanguages(/** @type {string} */ outDir) {
  const folder = join(outDir, 'languages');
  await mkdir(folder, { recursive: true });
  /** @type {typeof import('../src/translations/defaultTranslations')} */
  const { allTexts } = await importTypeScript('src/translations/defaultTranslations.ts');
  for (const [language, texts] of Object.entries(allTexts))
    await writeFile(join(folder, `${language}.js`), languageScript(language, texts));
}

/**
 * Writes the default settings for configuration tools. Installation packages for phones leave this file out, as well as
 * the page and the script of the preview.
 */
async function buildDefaultSettings(/** @type {string} */ outDir) {
  /** @type {typeof import('../src/settings/defaultSettings')} */
  const { defaultSettings } = await importTypeScript('src/settings/defaultSettings.ts');
  const settings = JSON.parse(JSON.stringify(defaultSettings));
  // Otherwise, a company that sends all settings to its devices would connect them to a wrong back-end.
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
 * Builds the plugins for browsers. Old web views ignore these scripts, because they are modules. So their syntax can be
 * newer.
 *
 * The part that the worker of the databases loads later is built separately, with its own copy of common code. If this
 * part imported the worker's script, Safari would run that script a second time.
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

/**
 * Copies the start page, and builds its styles. The scripts inside the page are not converted, because they must
 * already run in every web view, even in those that the page rejects.
 */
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
 * Builds the app. Files of an earlier build are only overwritten, not deleted, so that an open page still works if the
 * build fails.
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
 * Builds a module and its imports as one script, which stores the exports in a global variable.
 * @param {string} path relative to the project folder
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
