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

/** What each room may import besides its own files. These two join them all. */
const entries = ['main.ts', 'preview.ts'];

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

test('imports between rooms point one way', () => {
  const wrong: string[] = [];
  for (const [path, text] of Object.entries(files)) {
    const file = path.slice('./'.length);
    const [room] = file.split('/');
    const allowed = [room, ...(imports[room] ?? [])];
    for (const [, specifier] of text.matchAll(/^(?:import|export|\}).*? from '(\.[^']+)';$/gm)) {
      const imported = resolve(file, specifier);
      const isAllowed = allowed.some((place) => `${imported}/`.startsWith(`${place}/`));
      if (!entries.includes(room) && !isAllowed) wrong.push(`${file} imports ${imported}`);
    }
  }
  expect(wrong).toEqual([]);
});

test('the architecture names files and folders that are there', () => {
  const root = new URL('..', import.meta.url);
  const paths = ['src', 'platform', 'backend', 'scripts', 'test'].flatMap((room) =>
    readdirSync(new URL(room, root), { recursive: true }).map((path) =>
      `/${room}/${path}`.replace(/\\/g, '/'),
    ),
  );
  const text = readFileSync(new URL('docs/architecture.md', root), 'utf8');
  const names = text.matchAll(
    /`((?:src|platform|backend|scripts|test(?!\/output))\/[\w./-]+|[\w./-]+\.(?:ts|mjs))`/g,
  );
  const missing = Array.from(names, ([, name]) => name).filter(
    (name) => !paths.some((path) => path.endsWith(`/${name.replace(/\/$/, '')}`)),
  );
  expect(missing).toEqual([]);
});
