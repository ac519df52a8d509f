/// <reference types="vite/types/importMeta.d.ts" />
/** The texts of all languages, for the build and for tests. The app itself loads one language at a time. */
import { mergeSettings } from '../settings/forms/merge';
import { languages, type Translation } from './languages';

type Tables = Readonly<Record<string, Translation>>;

function byLanguage(getTable: (language: string) => Translation | undefined): Tables {
  const tables: Record<string, Translation> = {};
  for (const language of languages) {
    const table = getTable(language);
    if (table) tables[language] = table;
  }
  return tables;
}

const tables = import.meta.glob<Translation>('./*.json', { eager: true, import: 'default' });
const furtherTables = import.meta.glob<Translation>('./supplement/*.json', {
  eager: true,
  import: 'default',
});

/**
 * The shipped texts by language. All tables hold the same keys in the same order; what some
 * of them lack is among the further texts.
 */
export const defaultTranslations = byLanguage((language) => tables[`./${language}.json`]);

/**
 * Texts that screens show besides; they are merged into the table of their language. Each new text goes here: the
 * tables keep the keys that delivered translations are made for.
 */
export const furtherTranslations = byLanguage((language) => furtherTables[`./supplement/${language}.json`]);

/** Both. */
export const allTexts = byLanguage(
  (language) =>
    defaultTranslations[language] &&
    (mergeSettings(defaultTranslations[language], furtherTranslations[language]) as Translation),
);
