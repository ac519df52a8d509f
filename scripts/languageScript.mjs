import { readFileSync } from 'node:fs';
import { createRequire } from 'node:module';

const { resolve } = createRequire(import.meta.url);

/** Languages that have another code in the date library. */
const DATE_LANGUAGES = { no: 'nb' };

/** Returns the script of the date library with the names of months and weekdays. It expects the library in `this`. */
function readDateNames(/** @type {string} */ language) {
  if (language === 'en') return '';
  const name = /** @type {Record<string, string>} */ (DATE_LANGUAGES)[language] ?? language;
  return readFileSync(resolve(`moment/locale/${name}`), 'utf8');
}

/**
 * Returns the script that a page loads for a language.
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
