/// <reference types="vite/types/importMeta.d.ts" />
import { readdirSync, readFileSync } from 'node:fs';
import { expect, test } from 'vitest';

const files = import.meta.glob<string>(['./**/*.ts', '!./**/*.test.ts', '!./**/testing/**'], {
  eager: true,
  query: '?raw',
  import: 'default',
});

/** Files that only contain types: those of the plugins, and of the calls to the native side. */
const platform = ['platform/plugins', 'platform/bridge'];

const docs = new URL('../docs/', import.meta.url);
const documents = readdirSync(docs)
  .filter((name) => name.endsWith('.md'))
  .map((name) => readFileSync(new URL(name, docs), 'utf8'))
  .join('\n');

/** These two files combine all folders, and may import everything. */
const entries = ['main', 'preview'];

/** The folders and files that each folder may import, besides its own. */
const imports: Record<string, string[]> = {
  contracts: ['core', 'model', 'translations/languages', ...platform],
  // The log may be used everywhere, and it needs the settings.
  core: ['contracts', 'device/reporting', 'device/logRecord'],
  device: ['contracts', 'core', 'masterData/mdSettings', ...platform],
  masterData: ['contracts', 'core', 'device', 'settings', 'model/data'],
  model: ['contracts', 'core', 'device', 'masterData', 'settings', 'translations', ...platform],
  application: [
    'contracts',
    'core',
    'device',
    'masterData',
    'model',
    'settings',
    'translations',
    ...platform,
  ],
  viewmodel: ['contracts', 'core', 'device', 'masterData', 'application', 'model', 'settings', ...platform],
  packages: ['contracts', 'core', 'device', 'model', 'settings', 'viewmodel'],
  settings: [],
  translations: ['settings/builders'],
};

/** Returns the path of an imported file: from `src`, or from the project's folder if the file is outside of `src`. */
const resolve = (file: string, specifier: string): string =>
  new URL(specifier, `file:///src/${file}`).pathname.replace(/^\/(src\/)?/, '');

interface Import {
  importing: string;
  imported: string;
  /** Whether the import also exists at run time. Imports of types do not. */
  isLoaded: boolean;
}

/** Returns all imports. Paths begin below `src`, and have no endings. */
function findImports(): Import[] {
  const found: Import[] = [];
  for (const [path, text] of Object.entries(files)) {
    const file = path.slice('./'.length);
    for (const [, names, specifier] of text.matchAll(/^(?:import|export) ([^;']*?) from '(\.[^']+)';$/gm)) {
      const isLoaded = !names!.startsWith('type ') && !/^\{(\s*type [^,}]+,?)+\s*\}$/.test(names!);
      found.push({ importing: file.replace(/\.ts$/, ''), imported: resolve(file, specifier!), isLoaded });
    }
  }
  return found;
}

test('a folder only imports the folders that it may use', () => {
  const wrong = findImports().filter(({ importing, imported }) => {
    const [folder] = importing.split('/');
    const allowed = [folder!, ...(imports[folder!] ?? [])];
    return !entries.includes(folder!) && !allowed.some((place) => `${imported}/`.startsWith(`${place}/`));
  });
  expect(wrong).toEqual([]);
});

/** The folders and files of the model, the lowest first. Those in one row may use each other and all lower ones. */
const layers = [
  ['data', 'utils', 'uniqueId', 'modelLog', 'onlineTaskCategory', 'clock', 'openCheck'],
  ['repository'],
  ['storedTexts', 'storedList', 'positions'],
  ['tourData'],
  ['webservice', 'sending', 'registration', 'appearance'],
  ['trainingState', 'officeChanges', 'box'],
  ['driverWork', 'driver', 'messages'],
  ['device', 'geofences', 'vehicle'],
  ['driveTime', 'tours', 'driving'],
  ['trainingMode'],
  ['modelParts'],
  ['onlineTaskRules', 'model'],
];

test('imports within the model point down', () => {
  const layerOf = (path: string) => layers.findIndex((folders) => folders.includes(path.split('/')[1]!));
  const wrong = findImports().filter(
    ({ importing, imported }) =>
      [importing, imported].every((path) => path.startsWith('model/')) &&
      (layerOf(importing) < 0 || layerOf(importing) < layerOf(imported)),
  );
  expect(wrong).toEqual([]);
});

test('the model lists its lowest parts first, and the documents list its highest parts first', () => {
  const modelParts = files['./model/modelParts.ts']!;
  const found = modelParts.matchAll(/{ (\w+) } from '\.\/(\w+)/g);
  const folderOf = new Map(Array.from(found, ([, name, folder]) => [name, folder]));
  const parts = Array.from(modelParts.matchAll(/Inject\(\(\) => (\w+)/g), ([, name]) => folderOf.get(name));
  const described = Array.from(documents.matchAll(/^\| `(\w+)(?:\/|\.ts)`/gm), ([, folder]) => folder);
  for (const folders of [parts, described.reverse()]) {
    const places = folders.map((folder) => layers.flat().indexOf(folder!)).filter((place) => place >= 0);
    expect(places).toEqual([...places].sort((a, b) => a - b));
  }
});

/**
 * Files that load each other in a circle, so that one of them runs before another one is complete. At their top level,
 * they must not use each other's classes or tables. Add no further circles: whether such a use fails depends on the
 * order of the imports.
 */
const circles = [
  ['core/module', 'core/router', 'core/stepKinds', 'core/steps/moduleStep'],
  ['device/device', 'device/scanner'],
  ['device/reporting', 'masterData/mdSettings', 'masterData/mdStorage'],
  [
    'model/registration/registration',
    'model/registration/registrationRequests',
    'model/sending/requestSender',
    'model/sending/webserviceQueue',
    'model/webservice/task/storedTask',
    'model/webservice/task/taskClasses',
    'model/webservice/task/wsqTaskRegisterToDevice',
  ],
];

test('there are no further circles of files that load each other', () => {
  const loaded = new Map<string, string[]>();
  for (const { importing, imported, isLoaded } of findImports())
    if (isLoaded) loaded.set(importing, [...(loaded.get(importing) ?? []), imported]);
  const findReachable = (start: string): Set<string> => {
    const reachable = new Set(loaded.get(start));
    // The loop also reaches the files that it adds to the set.
    for (const file of reachable) for (const next of loaded.get(file) ?? []) reachable.add(next);
    return reachable;
  };
  const reachable = new Map(Array.from(loaded.keys(), (file) => [file, findReachable(file)]));
  const found = new Map<string, string[]>();
  for (const [file, others] of reachable)
    if (others.has(file)) {
      const circle = [...others].filter((other) => reachable.get(other)?.has(file)).sort();
      found.set(circle[0]!, circle);
    }
  expect([...found.values()].sort()).toEqual(circles);
});

test('the documents only name files and folders that exist', () => {
  const root = new URL('..', import.meta.url);
  const paths = ['src', 'platform', 'backend', 'scripts', 'test'].flatMap((folder) =>
    readdirSync(new URL(folder, root), { recursive: true }).map((path) =>
      `/${folder}/${path}`.replace(/\\/g, '/'),
    ),
  );
  const names = documents.matchAll(
    /`((?:src|platform|backend|scripts|test(?!\/output))\/[\w./-]+|[\w./-]+\.(?:ts|mjs))`/g,
  );
  const missing = Array.from(names, ([, name]) => name).filter(
    (name) => !paths.some((path) => path.endsWith(`/${name.replace(/\/$/, '')}`)),
  );
  expect(missing).toEqual([]);
});
