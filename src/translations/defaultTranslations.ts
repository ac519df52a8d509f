import de from './de.json';
import en from './en.json';
import furtherDe from './supplement/de.json';
import furtherEn from './supplement/en.json';

/** Groups of texts; the names from the top down to a text, joined by points, are the text's key. */
export interface Translation {
  readonly [name: string]: string | Translation;
}

/**
 * The shipped texts by language. All tables hold the same keys in the same order; English stands in for what
 * another one lacks.
 */
export const defaultTranslations: Readonly<Record<string, Translation>> = { de, en };

/**
 * Texts that screens show besides; they are merged into the table of their language. Each new text goes here: the
 * tables keep the keys that delivered translations are made for.
 */
export const furtherTranslations: Readonly<Record<string, Translation>> = { de: furtherDe, en: furtherEn };
