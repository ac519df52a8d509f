/** What lets the built scripts start sooner, and changes nothing else. */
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
 * The date library notes the offsets of every zone, to find out where it is in a browser that does not tell. It can do
 * so when it meets one.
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
 * Browsers keep a script in twice the space when one letter of it is not a western one.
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
