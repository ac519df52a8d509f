/**
 * Runs in the page: shows the screens of the folder "screens" one by one, and finds everything that a driver could not
 * use.
 */
export { findFaults } from './findFaults';

import { applyTileLayout } from '../../src/application/applySettings';
import { Container } from '../../src/core/dependencyInjection';
import { MdSettings } from '../../src/masterData/mdSettings';
import { type Screen, showScreen, startScreens } from '../../src/packages/vehicleCheck/testing/screen';
import { allTexts } from '../../src/translations/defaultTranslations';
import type { Translation } from '../../src/translations/languages';

const files = import.meta.glob<{ default: Screen }>('./screens/*.ts', { eager: true });
const screens = new Map(
  Object.entries(files).map(([path, { default: screen }]) => [path.replace(/^.*\/|\.ts$/g, ''), screen]),
);

const templates = import.meta.glob<string>(
  ['../../src/packages/*/modules/*.html', '../../src/settings/masterData/templates/*.html'],
  { query: '?raw', import: 'default', eager: true },
);

/** Returns the pages that no screen shows. Templates that are included in others are no pages. */
export function getMissing(): string[] {
  const markup = Object.values(templates).join();
  const isIncluded = (name: string) => markup.includes(`data-mox-include="${name}"`);
  const shown = [...screens.values()].map(({ template }) => template);
  return Object.keys(templates)
    .filter((path) => path.includes('/modules/'))
    .map((path) => path.replace(/^.*(?=modules\/)|\.html$/g, ''))
    .filter((name) => !isIncluded(name) && !shown.includes(name));
}

export const getNames = (): string[] => [...screens.keys()];

/** An artificial language that has the longest text of all languages for each key. */
const LONGEST = 'longest';

function takeLongest(tables: (Translation | string | undefined)[]): Translation | string {
  const groups = tables.filter((table): table is Translation => typeof table === 'object');
  if (groups.length === 0)
    return tables.reduce<string>(
      (longest, text) => (`${text ?? ''}`.length > longest.length ? `${text}` : longest),
      '',
    );
  const names = new Set(groups.flatMap((group) => Object.keys(group)));
  return Object.fromEntries(
    [...names].map((name) => [name, takeLongest(groups.map((group) => group[name]))]),
  );
}

export async function start(
  language: string,
  theme: string,
  fontSize: number,
  hasTiles = false,
): Promise<void> {
  document.body.className = theme;
  Container.get(MdSettings).setTemporarySettings({ core: { theme: { tileLayout: { enabled: hasTiles } } } });
  applyTileLayout();
  document.documentElement.style.fontSize = `${fontSize}%`;
  await startScreens(
    language,
    language === LONGEST ? (takeLongest(Object.values(allTexts)) as Translation) : allTexts[language],
  );
}

export function show(name: string): void {
  showScreen(screens.get(name) as Screen);
}
