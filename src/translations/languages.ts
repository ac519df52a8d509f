/** Groups of texts. The key of a text consists of all names from the top down to it, joined by points. */
export interface Translation {
  readonly [name: string]: string | Translation;
}

/** The content of a language's script. */
export interface LanguageFile {
  texts: Translation;
  /** Adds the names of months and weekdays to the date library, which is `this`, and selects them. */
  addDateNames(this: object): void;
}

/** The languages of the app. Each has its texts in two files: one in this folder and one in `supplement/`. */
export const languages =
  'uk tr sv sq sl sk ru pl pt no ro nl it hu lv hr he lt et fr el de fi es da en cs bg ar'.split(' ');
