// @vitest-environment jsdom
import { readdir, readFile } from 'node:fs/promises';
import ko, { expressionRewriting, observable, tasks } from 'knockout';
import { beforeAll, expect, test } from 'vitest';
import { findNewerSyntax } from '../../../scripts/syntaxCheck.mjs';
import { press, type } from '../../core/bindings/testing/testPage';
import { moment } from '../../core/date';
import { footer, okEntry } from '../../settings/builders/footer';
import { entry, menu } from '../../settings/builders/menu';
import { type Screen, showScreen, startScreens } from './testing/screen';

beforeAll(() => startScreens('en'));

const textOf = (page: Element, selector: string) =>
  [...page.querySelectorAll(selector)].map(({ textContent }) => textContent?.trim().replace(/\s+/g, ' '));

/** Taps each enabled cell of the navigation bar. Returns the results. */
function tapCells({ cells, results }: ReturnType<typeof showScreen>) {
  return cells().map((cell) => {
    const { length } = results;
    if (!cell.hasAttribute('disabled')) cell.click();
    return results[length] ?? '';
  });
}

const ENTER = 13;

/** Names in `data-bind` that are not bindings, but options of another binding of the same element. */
const OPTIONS = ['i18n-ns', 'canvasPaintLength'];

test('pages use only bindings that exist, and no syntax that the oldest web view does not know', async () => {
  const folders = [
    'packages/shared/modules',
    'packages/vehicleCheck/modules',
    'settings/masterData/templates',
  ];
  const faults: unknown[] = [];
  for (const folder of folders)
    for (const file of await readdir(`src/${folder}`)) {
      const markup = await readFile(`src/${folder}/${file}`, 'utf8');
      const bindings = markup.matchAll(/data-bind(?:-class)?=(["'])(.*?)\1|<!-- ko (.*?)-->/gs);
      for (const [, , inAttribute, inComment] of bindings)
        for (const { key = '', value } of expressionRewriting.parseObjectLiteral(inAttribute ?? inComment)) {
          if (!OPTIONS.includes(key) && !ko.getBindingHandler(key)) faults.push([file, key]);
          const newerSyntax = findNewerSyntax(`(${value})`);
          if (newerSyntax) faults.push([file, newerSyntax]);
        }
    }
  expect(faults).toEqual([]);
});

test('a menu always has a button that leads on or back', () => {
  const show = (settings?: object) =>
    showScreen({ template: 'modules/menu', settings, settingsName: 'menu' });
  const cases: [settings: object | undefined, results: unknown[]][] = [
    [undefined, ['prev', '', '', '']],
    [{}, ['prev', '', '', '']],
    [{ menu: {} }, ['prev', '', '', '']],
    [{ menu: menu("'menu.settings'", []) }, ['prev', '', '', '']],
    [{ menu: { footerBtn1: {}, footerBtn4: okEntry() } }, ['', '', '', 'next']],
    [{ menu: { footerBtn1: { click: 'prev' }, footerBtn3: { click: 'abort' } } }, ['prev', '', 'abort', '']],
    [{ menu: menu("'menu.settings'", [], footer(okEntry('false'), okEntry())) }, ['', 'next', '', '']],
  ];
  expect(cases.map(([settings]) => tapCells(show(settings)))).toEqual(cases.map(([, results]) => results));
});

test('only cells from a list of the settings have an index', () => {
  const getPlaces = (footerEntries?: ReturnType<typeof footer>) =>
    showScreen({
      template: 'modules/menu',
      settings: { menu: menu("'menu.settings'", [], footerEntries) },
      settingsName: 'menu',
    })
      .cells()
      .map((cell) => cell.getAttribute('data-settings-index'));
  expect(getPlaces(footer(okEntry()))).toEqual(['0', '1', '2', '3']);
  expect(getPlaces()).toEqual([null, null, null, null]);
});

test('menu entries run the actions of their settings, in a step menu through the workflow', () => {
  const entries = [
    entry({ caption: "'menu.settings'", click: '$root.routeTo', attr: "{ href: 'settingsMenu' }" }),
    entry({ caption: "'2 < 3'", subCaption: "'menu.theme'", enable: 'false', click: '$root.prev' }),
    entry({ caption: "'menu.theme'", visible: 'false' }),
    { ...entry({ click: "function () { $root.step('menu') }" }), menu: 'sub' },
  ];
  const show = (template: string) =>
    showScreen({ template, settings: { menu: menu("'menu.infomenu'", entries) }, settingsName: 'menu' });
  const { page, results } = show('modules/menu');
  const buttons = [...page.querySelectorAll<HTMLElement>('.mox-btn')];
  expect(textOf(page, 'header')).toEqual(['Info menu']);
  expect(textOf(page, '.mox-btn')).toEqual(['Settings', '2 < 3 Display', 'Display', '']);
  expect(buttons.map((button) => button.hasAttribute('disabled'))).toEqual([false, true, false, false]);
  expect(buttons[2].closest('li')?.style.display).toBe('none');
  buttons[0].click();
  buttons[3].click();
  expect(results).toEqual(['route settingsMenu', 'menu']);

  const inStep = show('modules/stepClickMenu');
  for (const button of inStep.page.querySelectorAll<HTMLElement>('.mox-btn:not([disabled])')) button.click();
  expect(inStep.results).toEqual([['stepClick', { func: expect.any(Function) }], 'menu']);
});

test('dialogs and results prefer the texts of their caller, and play a sound while they are shown', () => {
  const own = { resultViewTitle: observable('menu.theme'), resultViewText: 'menu.language' };
  const given = {
    resultViewTitle: 'menu.settings',
    resultViewText: '<b>5</b> < 6<img src=x onerror=alert(1)>',
  };
  const called = { title: 'menu.contacts', text: ['global.yes', 'No key'] };
  const cases: [screen: Partial<Screen>, texts: string[], sound: string][] = [
    [
      { template: 'modules/confirm', members: own, viewParams: given, callParams: called },
      ['Contacts', 'yes', 'No key'],
      'global.yes',
    ],
    [{ template: 'modules/confirm', members: own, callParams: { text: [] } }, ['Display'], 'menu.language'],
    [{ template: 'modules/confirmAbort' }, ['Abort?', 'Really abort?'], 'groupage.abort'],
    [{ template: 'modules/resultView', members: own }, ['Display', 'Language'], 'menu.language'],
    [
      { template: 'modules/resultView', members: own, viewParams: given },
      ['Settings', '5 < 6<img src=x onerror=alert(1)>'],
      given.resultViewText,
    ],
    [{ template: 'modules/resultViewQuestion' }, ['', ''], 'undefined'],
  ];
  for (const [screen, texts, sound] of cases) {
    const { page, results } = showScreen(screen as Screen);
    expect([...textOf(page, 'header'), ...textOf(page, '.mox-dialog > p')]).toEqual(texts);
    expect(page.querySelector('img')).toBeNull();
    showScreen({ template: 'modules/confirmAbort' });
    expect(results).toEqual([`sound ${sound}`, `silence ${sound}`]);
  }
});

test('a result view shows the navigation bar that the settings have for it', () => {
  const show = (template: string, settings?: object) => tapCells(showScreen({ template, settings }));
  const entries = { footerEntriesResultView: footer(okEntry()) };
  expect(show('modules/resultView')).toEqual(['', '', '', 'next']);
  expect(show('modules/resultView', { footerEntriesResultView: [] })).toEqual(['', '', '', 'next']);
  expect(show('modules/resultView', entries)).toEqual(['next', '', '', '']);
  expect(show('modules/resultViewQuestion', entries)).toEqual(['', '', 'abort', 'next']);
});

test('a position is shown as soon as it is known, without missing values', () => {
  const position = observable<object>({ isValid: () => false });
  const members = {
    geoLocation: {
      position,
      providerEnabled: observable('unknown'),
      providerActivity: observable('started'),
      providerTimeToFirstFix: observable(0),
    },
  };
  const { page } = showScreen({ template: 'modules/geoinfo', members });
  const rows = () =>
    [...page.querySelectorAll<HTMLElement>('.mox-pairs > div')]
      .filter(({ style }) => style.display !== 'none')
      .map(({ lastElementChild }) => lastElementChild?.textContent);
  expect(textOf(page, '.mox-page-content')).toEqual(['No fix available!']);
  position({
    isValid: () => true,
    coord: { datetime: moment('2027-03-04T15:30:05'), latitude: 48.13743, longitude: 11.5, speed: 0 },
    quality: { accuracyInMeters: -1, hdop: -1, nrOfSatellites: 0 },
  });
  tasks.runEarly();
  expect(textOf(page, 'h2')).toEqual([]);
  expect(rows().join('|')).toBe(
    '03/04/2027 3:30:05 PM|started|0\u00a0s|48.13743|11.5|\u00a0m|0\u00a0km/h||0',
  );
});

test('a support request needs a message', () => {
  const supportMessage = observable('');
  const screen = showScreen({ template: 'modules/contactSupport', members: { supportMessage } });
  const field = screen.page.querySelector('textarea') as unknown as HTMLInputElement;
  const enter = (text: string) => {
    type(field, text);
    press(field, ENTER);
    return screen.results.splice(0);
  };
  expect(enter('too short')).toEqual([]);
  expect(tapCells(screen)).toEqual(['', '', 'abort', '']);
  screen.results.length = 0;
  expect(enter('It does not start')).toEqual(['next']);
  expect(supportMessage()).toBe('It does not start');
  expect(tapCells(screen)).toEqual(['', '', 'abort', 'next']);
});

test('the text size stays within its limits, and a tap changes the theme', () => {
  const members = {
    fontSize: observable<unknown>(0),
    theme: observable('mox-theme-a'),
    setTheme: () => applied.push(members.theme()),
  };
  const applied: string[] = [];
  const { page } = showScreen({ template: 'modules/theme', members });
  const sizes = (button: string) =>
    [150, '148', 95, 77, 75, 20, 400, ''].map((size) => {
      members.fontSize(size);
      page.querySelector<HTMLElement>(button)?.click();
      return members.fontSize();
    });
  expect(sizes('.mox_icons_plus')).toEqual(['150', '150', '100', '82', '80', '75', '150', '105']);
  expect(sizes('.mox_icons_minus')).toEqual(['145', '143', '90', '75', '75', '75', '150', '95']);

  const marks = () => [...page.querySelectorAll('li i')].map(({ className }) => className);
  page.querySelectorAll<HTMLElement>('li .mox-btn')[1].click();
  tasks.runEarly();
  expect(marks()).toEqual(['mox_icons_not_marked', 'mox_icons_marked']);
  expect(applied).toEqual(['mox-theme-b']);
});

test('the licence page names all libraries of the app', async () => {
  const readPackage = async (folder: string) => JSON.parse(await readFile(`${folder}/package.json`, 'utf8'));
  const { dependencies } = await readPackage('.');
  // The pictures of the icons are part of the app, too.
  const names = [...Object.keys(dependencies), '@material-design-icons/svg'].sort();
  const { page } = showScreen({ template: 'modules/licenseInfo' });
  expect(textOf(page, 'p b')).toEqual(names.map((name) => `${name}:`));
  const licences = textOf(page, 'p span');
  for (const [index, name] of names.entries()) {
    const { license } = await readPackage(`node_modules/${name}`);
    const [, kind] = /(MIT|BSD-3-Clause|Apache)/.exec(license) ?? [];
    expect(licences[index], name).toContain(kind);
  }
});
