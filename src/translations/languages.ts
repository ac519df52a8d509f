/** Groups of texts; the names from the top down to a text, joined by points, are the text's key. */
export interface Translation {
  readonly [name: string]: string | Translation;
}

/** What the script of a language brings. */
export interface LanguageFile {
  texts: Translation;
  /** Called with the date library in `this`: teaches it the names of months and weekdays, and selects them. */
  addDateNames(this: object): void;
}

/** The languages of the app. Each has its texts in two files: one in this folder and one in `supplement/`. */
export const languages =
  'uk tr sv sq sl sk ru pl pt no ro nl it hu lv hr he lt et fr el de fi es da en cs bg ar'.split(' ');
