/** Build plugins that make the start of the app faster. They change nothing else. */
import { readFile } from 'node:fs/promises';

const objectSpread = new URL('objectSpread.mjs', import.meta.url);

/** @type {import('vite').Plugin} */
const fasterObjectSpread = {
  name: 'faster-object-spread',
  transform: {
    filter: { id: /objectSpread2/ },
    handler: async () => ({ code: await readFile(objectSpread, 'utf8'), map: null }),
  },
};

const NOTE_OFFSETS = "addToGuesses(normalized, split[2].split(' '));";
const READ_OFFSETS = 'function guessesForUserOffsets (offsets) {';

/**
 * The date library collects the offsets of all time zones when it is loaded. It needs them only in browsers that do not
 * report their time zone, so this delays the work until then.
 * @type {import('vite').Plugin}
 */
const laterGuesses = {
  name: 'later-guesses-of-the-time-zone',
  transform: {
    filter: { id: /moment-timezone\.js$/ },
    handler(code) {
      if (!code.includes(NOTE_OFFSETS) || !code.includes(READ_OFFSETS))
        throw new Error('The date library has another form now');
      const noteAll = `for (var zone in zones)
        if (typeof zones[zone] === 'string') addToGuesses(zone, zones[zone].split('|')[2].split(' '));`;
      return {
        code: code.replace(NOTE_OFFSETS, '').replace(READ_OFFSETS, `${READ_OFFSETS} ${noteAll}`),
        map: null,
      };
    },
  },
};

/**
 * Escapes all characters that are not ASCII. A single character outside of Latin-1 would double the memory that a
 * browser needs for the script.
 * @type {import('vite').Plugin}
 */
const plainLetters = {
  name: 'plain-letters',
  generateBundle(_options, bundle) {
    for (const file of Object.values(bundle))
      if (file.type === 'chunk')
        file.code = file.code.replace(
          /[^\0-\x7f]/g,
          (letter) => `\\u${letter.charCodeAt(0).toString(16).padStart(4, '0')}`,
        );
  },
};

export const fasterStart = [fasterObjectSpread, laterGuesses, plainLetters];
