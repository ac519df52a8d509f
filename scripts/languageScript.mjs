import { readFileSync } from 'node:fs';
import { createRequire } from 'node:module';

const { resolve } = createRequire(import.meta.url);

/** Where the date library has another name for a language. */
const DATE_LANGUAGES = { no: 'nb' };

/** The library's own file: it names months and weekdays, and looks for the library in `this`. */
function readDateNames(/** @type {string} */ language) {
  if (language === 'en') return '';
  const name = /** @type {Record<string, string>} */ (DATE_LANGUAGES)[language] ?? language;
  return readFileSync(resolve(`moment/locale/${name}`), 'utf8');
}

/**
 * What a page loads to show a language.
 * @param {string} language
 * @param {object} texts
 */
export const languageScript = (language, texts) => `(mox.languages = mox.languages || {}).${language} = {
  texts: ${JSON.stringify(texts)},
  addDateNames: function () {
${readDateNames(language)}
  }
};
`;
