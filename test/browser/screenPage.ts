/** Runs in the page: shows the screens of the folder "screens" one by one, and finds what a driver could not use. */
import { type Screen, showScreen, startScreens } from '../../src/packages/vehicleCheck/testing/screen';
import {
  defaultTranslations,
  furtherTranslations,
  type Translation,
} from '../../src/translations/defaultTranslations';

const files = import.meta.glob<{ default: Screen }>('./screens/*.ts', { eager: true });
const screens = new Map(
  Object.entries(files).map(([path, { default: screen }]) => [path.replace(/^.*\/|\.ts$/g, ''), screen]),
);

export const getNames = (): string[] => [...screens.keys()];

/** Has for each key the longest text that any language has for it. */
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

export async function start(language: string, theme: string, fontSize: number): Promise<void> {
  document.body.className = theme;
  document.documentElement.style.fontSize = `${fontSize}%`;
  document.documentElement.lang = language === LONGEST ? 'de' : language;
  for (const tables of [defaultTranslations, furtherTranslations])
    Object.assign(tables, { [LONGEST]: takeLongest(Object.values(tables)) });
  await startScreens(language);
}

export function show(name: string): void {
  showScreen(screens.get(name) as Screen);
}

const describe = (element: Element): string =>
  `${element.localName}.${[...element.classList].join('.')} "${element.textContent?.trim().slice(0, 40)}"`;

/** Gloved thumbs miss what is smaller. */
const SMALLEST_TARGET = 48;

/** Texts without a translation, texts that are cut off or leave the screen, and what is too small to be touched. */
export function findFaults(): string[] {
  const faults: string[] = [];
  const page = document.querySelector('.mox-active-page') as Element;
  const isShown = (element: Element) => element.getClientRects().length > 0;

  for (const element of page.querySelectorAll<HTMLElement>('*')) {
    if (!isShown(element)) continue;
    const { left, right, width, height } = element.getBoundingClientRect();
    const hasText = [...element.childNodes].some((node) => node.nodeType === 3 && node.nodeValue?.trim());
    if (hasText && /^[a-z]\w+(\.\w+)+$/.test(element.textContent ?? ''))
      faults.push(`no translation: ${describe(element)}`);
    if (hasText && (left < -1 || right > innerWidth + 1))
      faults.push(`leaves the screen: ${describe(element)}`);
    const { overflowX, overflowY } = getComputedStyle(element);
    const isCut = overflowX !== 'visible' && element.scrollWidth > element.clientWidth + 1;
    if (isCut || (overflowY === 'hidden' && element.scrollHeight > element.clientHeight + 1))
      faults.push(`is cut off: ${describe(element)}`);

    const isTarget =
      /click'?:/.test(element.getAttribute('data-bind') ?? '') ||
      element.matches('input, textarea, .mox-btn');
    if (isTarget && Math.min(width, height) < SMALLEST_TARGET)
      faults.push(`is too small: ${describe(element)}`);
  }
  return faults;
}
