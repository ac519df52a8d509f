/*
 * Builds the menu for choosing the user's language, from a list of names and codes that is turned
 * into menu entries. The two outer footer buttons depend on the same flag, `calledAtStartup`, in
 * opposite ways, so exactly one of them is usable at a time.
 */
import { step } from './builders/clicks';
import { emptyEntry, footer, footerEntry } from './builders/footer';
import { languageEntry } from './builders/language';
import { menu } from './builders/menu';

/**
 * Each pair has the displayed name first and the language code second, and `map` relies on this
 * order. At startup the first button is disabled without an icon and the fourth leads to 'next';
 * later the first leads to 'prev' and the fourth is blank.
 */
export const language = () => ({
  language: menu(
    "'languagePage.title'",
    [
      ['Deutsch', 'de'],
      ['English', 'en'],
      ['Francais', 'fr'],
      ['Russkiy', 'ru'],
      ['عربي', 'ar'],
      ['Bulgarski', 'bg'],
      ['Cesky', 'cs'],
      ['Dansk', 'da'],
      ['Ελληνικά', 'el'],
      ['Espanol', 'es'],
      ['Eesti', 'et'],
      ['Suomalainen', 'fi'],
      ['עִברִית', 'he'],
      ['Hrvatski', 'hr'],
      ['Hungarian', 'hu'],
      ['Italiano', 'it'],
      ['Lietuvos', 'lt'],
      ['Latvijas', 'lv'],
      ['Nederlands', 'nl'],
      ['Norsk', 'no'],
      ['Polski', 'pl'],
      ['Português', 'pt'],
      ['Romanian', 'ro'],
      ['Slovak', 'sk'],
      ['Slovenski', 'sl'],
      ['Shqiptar', 'sq'],
      ['Svenska', 'sv'],
      ['Türk', 'tr'],
      ['Yкраїнський', 'uk'],
    ].map(([name, code]) => languageEntry('User', name, code)),
    footer(
      footerEntry({
        enable: '!$root.callParams.calledAtStartup',
        click: step('prev'),
        icon: "!$root.callParams.calledAtStartup ? 'mox_icons_back' : ''",
      }),
      emptyEntry(),
      emptyEntry(),
      footerEntry({
        enable: '$root.callParams.calledAtStartup',
        click: step('next'),
        icon: "$root.callParams.calledAtStartup ? 'mox_icons_ok' : ''",
      }),
    ),
  ),
});
