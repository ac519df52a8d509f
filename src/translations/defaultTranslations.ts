/// <reference types="vite/types/importMeta.d.ts" />
/** The texts of all languages, for the build and for tests. The app itself loads one language at a time. */
import { mergeSettings } from '../settings/builders/merge';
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
 * The built-in texts by language. All tables have the same keys in the same order. Texts that some of them lack are in
 * `furtherTranslations`.
 */
export const defaultTranslations = byLanguage((language) => tables[`./${language}.json`]);

/**
 * Further texts, which are merged into the table of their language. New texts belong here, because the tables keep the
 * keys for which the back-end has translations.
 */
export const furtherTranslations = byLanguage((language) => furtherTables[`./supplement/${language}.json`]);

/** All texts by language. */
export const allTexts = byLanguage(
  (language) =>
    defaultTranslations[language] &&
    (mergeSettings(defaultTranslations[language], furtherTranslations[language]) as Translation),
);
