/// <reference types="vite/types/importMeta.d.ts" />
import { readdirSync, readFileSync } from 'node:fs';
import { expect, test } from 'vitest';

const files = import.meta.glob<string>(['./**/*.ts', '!./**/*.test.ts', '!./**/testing/**'], {
  eager: true,
  query: '?raw',
  import: 'default',
});

/** Types alone: what the plugins can do, and how the native side is called. */
const platform = ['platform/plugins', 'platform/bridge'];

const architecture = readFileSync(new URL('../docs/architecture.md', import.meta.url), 'utf8');

/** What each room may import besides its own files. These two join them all. */
const entries = ['main', 'preview'];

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
  translations: ['settings/forms'],
};

/** The path of an imported file, from `src` or from the folder that holds it. */
const resolve = (file: string, specifier: string): string =>
  new URL(specifier, `file:///src/${file}`).pathname.replace(/^\/(src\/)?/, '');

interface Import {
  importing: string;
  imported: string;
  /** It is there at run time. */
  isLoaded: boolean;
}

/** Paths from `src`, without endings. */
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

test('imports between rooms point one way', () => {
  const wrong = findImports().filter(({ importing, imported }) => {
    const [room] = importing.split('/');
    const allowed = [room!, ...(imports[room!] ?? [])];
    return !entries.includes(room!) && !allowed.some((place) => `${imported}/`.startsWith(`${place}/`));
  });
  expect(wrong).toEqual([]);
});

/** The rooms of the model from the ground up. Those of one floor may use each other, and all that is below them. */
const floors = [
  ['data', 'utils', 'uniqueId', 'modelLog', 'onlineTaskCategory', 'clock', 'openCheck'],
  ['repository'],
  ['storedTexts', 'storedList', 'positions'],
  ['tourData'],
  ['webservice', 'sending', 'registration', 'appearance'],
  ['practice', 'officeChanges', 'box'],
  ['driverWork', 'driver', 'messages'],
  ['device', 'geofences', 'vehicle'],
  ['tours', 'driving'],
  ['trainingMode'],
  ['contents'],
  ['onlineTaskRules', 'model'],
];

test('imports within the model point down', () => {
  const floorOf = (path: string) => floors.findIndex((rooms) => rooms.includes(path.split('/')[1]!));
  const wrong = findImports().filter(
    ({ importing, imported }) =>
      [importing, imported].every((path) => path.startsWith('model/')) &&
      (floorOf(importing) < 0 || floorOf(importing) < floorOf(imported)),
  );
  expect(wrong).toEqual([]);
});

test('the contents of the model and their description go from the ground up', () => {
  const contents = files['./model/contents.ts']!;
  const found = contents.matchAll(/{ (\w+) } from '\.\/(\w+)/g);
  const roomOf = new Map(Array.from(found, ([, name, room]) => [name, room]));
  const parts = Array.from(contents.matchAll(/Inject\(\(\) => (\w+)/g), ([, name]) => roomOf.get(name));
  const described = Array.from(architecture.matchAll(/^\| `(\w+)(?:\/|\.ts)`/gm), ([, room]) => room);
  for (const rooms of [parts, described]) {
    const places = rooms.map((room) => floors.flat().indexOf(room!)).filter((place) => place >= 0);
    expect(places).toEqual([...places].sort((a, b) => a - b));
  }
});

test('files that load each other are those that have always done so, and no more', () => {
  const loaded = new Map<string, string[]>();
  for (const { importing, imported, isLoaded } of findImports())
    if (isLoaded) loaded.set(importing, [...(loaded.get(importing) ?? []), imported]);
  const reach = (start: string): Set<string> => {
    const reached = new Set(loaded.get(start));
    // The set grows while it is walked.
    for (const file of reached) for (const next of loaded.get(file) ?? []) reached.add(next);
    return reached;
  };
  const reached = new Map(Array.from(loaded.keys(), (file) => [file, reach(file)]));
  const circles = new Set<string>();
  for (const [file, others] of reached)
    if (others.has(file))
      circles.add(
        Array.from(others)
          .filter((other) => reached.get(other)?.has(file))
          .sort()
          .join(' '),
      );
  // One of them can be asked for while another one is not complete yet: then its classes and tables are missing.
  expect(Array.from(circles, (circle) => circle.split(' ').length).sort((a, b) => b - a)).toEqual([
    7, 4, 3, 2,
  ]);
});

test('the architecture names files and folders that are there', () => {
  const root = new URL('..', import.meta.url);
  const paths = ['src', 'platform', 'backend', 'scripts', 'test'].flatMap((room) =>
    readdirSync(new URL(room, root), { recursive: true }).map((path) =>
      `/${room}/${path}`.replace(/\\/g, '/'),
    ),
  );
  const names = architecture.matchAll(
    /`((?:src|platform|backend|scripts|test(?!\/output))\/[\w./-]+|[\w./-]+\.(?:ts|mjs))`/g,
  );
  const missing = Array.from(names, ([, name]) => name).filter(
    (name) => !paths.some((path) => path.endsWith(`/${name.replace(/\/$/, '')}`)),
  );
  expect(missing).toEqual([]);
});
