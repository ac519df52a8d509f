// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { languageScript } from '../../scripts/languageScript.mjs';
import { mox } from '../contracts/mox';
import { evaluateExpression } from '../core/codeBinder';
import { moment, setDateLanguage } from '../core/date';
import { defaultSettings } from '../settings/defaultSettings';
import { allTexts, defaultTranslations, furtherTranslations } from './defaultTranslations';
import { languages, type Translation } from './languages';

function textsOf(group: Translation, path = ''): [key: string, text: string][] {
  return Object.entries(group).flatMap(([name, member]) =>
    typeof member === 'string' ? [[path + name, member]] : textsOf(member, `${path}${name}.`),
  );
}

const english = new Map(textsOf(defaultTranslations.en));
const furtherEnglish = new Map(textsOf(furtherTranslations.en));

const placeholders = (text = '') => text.match(/__\w+?__/g)?.sort();
const elements = (text = '') => text.match(/<\/?\w+/g);

/**
 * Whether the text was added later. English and German have such texts in `src/translations/`, all other languages in
 * `src/translations/supplement/`.
 */
const isAddedLater = (key: string) =>
  ['menu.openApplicationSettings', 'camera.missingPermission'].includes(key);

test.each([
  ['the tables', defaultTranslations, english],
  ['the further texts', furtherTranslations, furtherEnglish],
])('%s of all languages have the keys, placeholders and elements of the English ones', (_, tables, model) => {
  expect(Object.keys(tables)).toEqual(languages);
  for (const [language, table] of Object.entries(tables)) {
    const texts = textsOf(table);
    const keys = texts.map(([key]) => key).filter((key) => !isAddedLater(key));
    expect(keys, language).toEqual([...model.keys()].filter((key) => !isAddedLater(key)));
    for (const [key, text] of texts) {
      const where = `${language}: ${key}`;
      expect(text.trim(), where).not.toBe('');
      const modelText = model.get(key) ?? english.get(key);
      expect(placeholders(text), where).toEqual(placeholders(modelText));
      expect(elements(text), where).toEqual(elements(modelText));
      if (!elements(text)) continue;
      const page = document.createElement('div');
      page.innerHTML = text;
      expect(page.innerHTML, where).toBe(text);
    }
  }
});

test('every language has all texts', () => {
  const keysOf = (language: string) => textsOf(allTexts[language]).map(([key]) => key);
  for (const language of languages) expect(keysOf(language).sort(), language).toEqual(keysOf('en').sort());
});

test('drivers can choose every language of the app', () => {
  const choices = JSON.stringify(defaultSettings.language).matchAll(/setUserLanguage\( '(\w+)' \)/g);
  expect(Array.from(choices, ([, code]) => code).sort()).toEqual([...languages].sort());
});

test('the tables keep the 516 keys that the back-end translates, so new texts are in the supplement', () => {
  expect(english.size).toBe(516);
  expect([...furtherEnglish.keys()].filter((key) => english.has(key))).toEqual([]);
});

test('everything in the check catalogue has a text', () => {
  const [{ status: lists }, { addInfos }] = evaluateExpression(defaultSettings.masterData.statusVehicleCheck);
  const children = (node: object) => Object.entries(node).filter(([name]) => !name.startsWith('.'));
  const keys = new Set<string>();
  for (const [name, { resultStatus: _, ...areas }] of Object.entries<Record<string, object>>(lists)) {
    // In the texts, descriptions for loading checks are under `loadingCheck`, all others under `vehicleCheck`.
    const describing = name === 'loadingUnits' ? 'loadingCheck' : 'vehicleCheck';
    for (const [area, items] of Object.entries(areas)) {
      keys.add(`vehicleCheck.${area}.title`).add(`vehicleCheck.${area}.titleLong`);
      keys.add(`${describing}.${area}.description`);
      for (const [item, { '.status': code }] of children(items))
        keys.add(`vehicleCheck.${area}.${item}`).add(`vehicleCheck.vehicleCheckStatus.${code}`);
    }
  }
  for (const group of Object.values<object>(addInfos)) {
    for (const [place, { '.codeElement': code }] of children(group))
      keys.add(`vehicleCheck.position.${place}`).add(`vehicleCheck.vehicleCheckStatus.${code}`);
  }
  const missing = [...keys].filter((key) => !english.has(key) && !furtherEnglish.has(key));
  expect(missing).toEqual([]);
});

test.each([
  ['en', 'L LT', '03/05/2024 2:07 PM'],
  ['en', 'll', '03/05/ 2:07 PM'],
  ['en', 'LLLL', 'Tuesday, March 5th 2024 2:07 PM'],
  ['de', 'L LT', '05.03.2024 14:07'],
  ['de', 'll', '05.03. 14:07'],
  ['de', 'LLLL', 'Dienstag 5 März 2024 14:07'],
  ['ar', 'YYYYMMDDHHmmss', '20240305140700'],
  ['ar', 'MMMM', 'مارس'],
])('in the language %s a date in the format %s reads %s', (language, format, text) => {
  new Function('mox', languageScript(language, {}))(mox);
  const formats = defaultTranslations[language].dateTime as Translation;
  setDateLanguage(language, formats, mox.languages?.[language].addDateNames);
  expect(moment('2024-03-05T14:07').format(format)).toBe(text);
});
