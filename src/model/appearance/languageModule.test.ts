// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { languageScript } from '../../../scripts/languageScript.mjs';
import type { Device } from '../../contracts/device';
import { mox } from '../../contracts/mox';
import { moment } from '../../core/date';
import { Container } from '../../core/dependencyInjection';
import { getTextGroup } from '../../core/textGroup';
import { Reporting } from '../../device/reporting';
import { MdSettings } from '../../masterData/mdSettings';
import { MdStorage } from '../../masterData/mdStorage';
import { createMasterDataTable } from '../../masterData/testing/memoryMasterData';
import { allTexts } from '../../translations/defaultTranslations';
import type { OnlineTaskCategory } from '../onlineTaskCategory';
import { OnlineTaskTableEntry } from '../sending/onlineTasks';
import { getLastLanguage } from './languageFiles';
import { type FetchedTranslation, LanguageModule } from './languageModule';

/**
 * Has just the two methods that these tests need; the cast hides that the others are absent.
 */
const device = { getDeviceDescription: () => '', addSystemClockChangedListener: () => {} } as Device;
const webView = vi.spyOn(navigator, 'language', 'get');

// Runs the scripts of languages, because the page of these tests runs none.
vi.spyOn(document.head, 'appendChild').mockImplementation((element) => {
  // `loadScript` sets both handlers before it appends the element, so they can be taken from it
  // here.
  const { src, onload, onerror } = element as unknown as HTMLScriptElement;
  // Reduces the address to the language code: a source that ends in `/languages/de.js` becomes
  // `de`.
  const code = src.replace(/^.*\/languages\/|\.js$/g, '');
  // The script ends in a later task, as in a browser, so callers really have to wait. A code
  // without texts leads to `onerror`, which rejects the promise of `loadScript`.
  setTimeout(() => {
    if (allTexts[code]) new Function('mox', languageScript(code, allTexts[code]))(mox);
    (allTexts[code] ? onload : onerror)?.call(element as never, new Event('') as never);
  });
  return element;
});

// Each test begins with only the English texts, so other languages have to be loaded again, and
// with an empty table of master data. The browser language is one for which the app falls back to
// English.
beforeEach(async () => {
  mox.languages = { en: { texts: allTexts.en, addDateNames() {} } };
  webView.mockReturnValue('fr-FR');
  await Container.get(MdStorage).initialize(createMasterDataTable(), device);
});
afterEach(() => {
  // The container's settings outlast a test, so a temporary customer language would otherwise
  // affect the following ones.
  Container.get(MdSettings).revertTemporarySettings();
});

/** @param onLoading runs while the texts of a language are being loaded */
async function start(stored: Record<string, string> = {}, onLoading?: (language: LanguageModule) => void) {
  // `stored` plays the part of the persistent data. It is also returned, so that a test can see
  // what was saved.
  const model = {
    loadPersistantData: async (name: string) => stored[name],
    savePersistantData: async (name: string, text: string) => {
      stored[name] = text;
    },
    requestTranslations: vi.fn(async (): Promise<FetchedTranslation[]> => {
      // `language` is declared further down, but this only runs once `initialize` has received the
      // model, and by then it is assigned.
      onLoading?.(language);
      return [];
    }),
    onlineTasks: {
      set: vi.fn(async (category: OnlineTaskCategory) => new OnlineTaskTableEntry(1, category, 4)),
      clear: vi.fn(async () => undefined),
    },
  };
  const language = new LanguageModule();
  await language.initialize(model);
  const shown: string[] = [];
  // The listener is added after the initialization, so `shown` holds only later changes. Switching
  // does not return a promise to wait for, hence `next` polls until the latest reported code is
  // the expected one.
  language.addListener((code) => shown.push(code));
  const next = (code: string) => expect.poll(() => shown.at(-1)).toBe(code);
  return { language, model, stored, next };
}

test('the language is the chosen one, else that of the settings, else that of the web view', async () => {
  // Each call creates a new module, like a restart with the given stored data. The three results
  // are the shown language, the driver's and the customer's.
  const languages = async (stored?: Record<string, string>) => {
    const { language } = await start(stored);
    return [language.get(), language.getUserLang(), language.getCustomerLang()];
  };
  expect(await languages()).toEqual(['en', 'en', 'en']);
  webView.mockReturnValue('de-AT');
  expect(await languages()).toEqual(['de', 'de', 'de']);
  Container.get(MdSettings).setTemporarySettings({ core: { language: { defaultCustomerLanguage: 'cs' } } });
  // The stored choice `pl` wins for the driver, while the customer's language comes from the
  // setting `cs`.
  expect(await languages({ langUser: 'pl' })).toEqual(['pl', 'pl', 'cs']);
});

test('the driver switches the language while a screen is open, and dates follow', async () => {
  const { language, next, stored } = await start();
  const page = document.createElement('div');
  page.innerHTML = '<p data-i18n="menu.language"></p>';
  // A function, because the date has to be formatted anew after each switch to show the current
  // language.
  const date = () => moment('2027-03-04T15:30:00').format('dddd L LT');
  language.translateDOMElement(page);
  const english = page.textContent;
  expect(date()).toMatch(/^Thursday/);
  language.setUserLang('de');
  await next('de');
  language.translateDOMElement(page);
  expect(page.textContent).not.toBe(english);
  expect(getTextGroup('menu').language).toBe(page.textContent);
  expect(date()).toMatch(/^Donnerstag 04.03.2027/);
  // The same format applies if the zone has the time of UTC.
  const inWinter = (zone: string) => moment.tz('2027-01-04T15:30:00', zone).format();
  expect(['Europe/Berlin', 'Europe/London'].map(inWinter)).toEqual(Array(2).fill('04.01.2027 15:30'));
  expect(stored).toEqual({ langUser: 'de' });
  expect(getLastLanguage(), 'the language of messages during the start').toBe('de');

  // While the driver's language is shown, a new customer language changes nothing on the screen
  // until `switchToCustomerLang`. The reverse holds as well: `pl` is chosen while English is shown
  // for the customer, so it only appears after `switchToUserLang`.
  language.setCustomerLang('en');
  expect(language.get()).toBe('de');
  language.switchToCustomerLang();
  await next('en');
  language.setUserLang('pl');
  expect([language.get(), language.getLocale()]).toEqual(['en', 'en-GB']);
  language.switchToUserLang();
  await next('pl');
});

test('if a language cannot be loaded, English is shown and the error is logged', async () => {
  const report = vi.spyOn(Container.get(Reporting), 'report');
  const { language, next } = await start();
  const { pl, ...others } = allTexts;
  // Without these texts, the mocked `appendChild` calls `onerror` for `pl`. The object is shared
  // by the tests of this file, so the texts are put back at the end.
  Object.assign(allTexts, { pl: undefined });
  for (const [code, message] of [
    ['pl', 'languages/pl.js did not arrive'],
    ['../app', "The app has no texts in '../app'"],
  ]) {
    language.setUserLang(code);
    // Listeners receive the chosen code although its texts are missing; only the texts fall back
    // to English. The code `../app` already fails the check in `loadTexts`, before a script is
    // added.
    await next(code);
    expect(language.translate('menu.language')).toBe('Language');
    expect(report.mock.calls.map((call) => call[5])).toContainEqual(
      expect.arrayContaining([
        ['language', code],
        ['error', new Error(message)],
      ]),
    );
  }
  Object.assign(allTexts, { ...others, pl });
});

test('a language that is chosen while texts are loading is shown afterwards', async () => {
  // The choice is made inside `requestTranslations`, while `initialize` is still running. The
  // check follows without `next`, so `initialize` must not end before the German texts are in use.
  const { language } = await start({}, (starting) => starting.setUserLang('de'));
  expect(language.translate('menu.language')).toBe('Sprache');
});

// The typed texts contain what could be taken for key separators, nested texts, placeholders or
// attribute prefixes. Each must come back as it is, even with a value for `plate` at hand.
test('typed texts are shown unchanged, and cannot add markup to other texts', async () => {
  const { language } = await start();
  for (const typed of [
    'Dr. Smith: ready',
    '$t(menu.language)',
    'remark',
    '__plate__',
    '[onclick]alert(1)',
    '',
  ])
    expect(language.translate(typed, { plate: 'M-X 1' })).toBe(typed);
  await language.setTranslation('en', '1', { hello: 'Hello <strong>__name__</strong>' });
  const page = document.createElement('div');
  page.dataset.i18n = 'hello';
  page.dataset.i18nOptions = JSON.stringify({ name: '<img src=x onerror=alert(1)> $t(menu.language)' });
  language.translateDOMElement(page);
  // The `strong` of the translation itself becomes an element, so its tags are absent from the
  // text content. The inserted name stays literal: its `img` is visible as text, and its `$t(...)`
  // is not replaced by a translation.
  expect(page.textContent).toBe('Hello <img src=x onerror=alert(1)> $t(menu.language)');
});

test('translations of the back-end replace built-in texts, and only newer ones are requested', async () => {
  const { language, model } = await start();
  const requestTime = moment.utc('2027-01-01T00:00:00.000Z');
  const english = language.translate('menu.theme');
  // Queued only after `start`, whose own requests were answered with an empty list. The content
  // lacks `menu.theme`, so that the built-in text must remain for it.
  model.requestTranslations.mockResolvedValueOnce([
    { code: 'en', requestTime, content: { menu: { language: 'Tongue' } } },
  ]);
  await language.reloadLanguagesSync();
  expect([language.translate('menu.language'), language.translate('menu.theme')]).toEqual([
    'Tongue',
    english,
  ]);
  // The request time of the received translation is kept as its version. `uk` has no time, because
  // nothing was received for it.
  const [stored, builtIn] = await language.getLanguageVersions();
  expect([stored.code, stored.lastRequestTime?.toISOString(), builtIn]).toEqual([
    'en',
    '2027-01-01T00:00:00.000Z',
    { code: 'uk' },
  ]);
});

test('a failed reload stays stored, so that it is repeated', async () => {
  const { language, model } = await start();
  const { set, clear } = model.onlineTasks;
  model.requestTranslations.mockRejectedValueOnce(new Error('offline'));
  await expect(language.reloadLanguages()).rejects.toThrow('offline');
  // The task is stored before the request and cleared only after a success: one `set` and no
  // `clear` when the request fails. The second reload succeeds and clears it.
  expect([set.mock.calls.length, clear.mock.calls.length]).toEqual([1, 0]);
  await language.reloadLanguages();
  expect(clear).toHaveBeenCalledTimes(1);
});
