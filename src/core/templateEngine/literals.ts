/**
 * Returns the expression for a value. Line separators are escaped, because they would end a text literal in old web
 * views.
 */
export const toLiteral = (value: unknown): string =>
  JSON.stringify(value).replace(
    /[\u2028\u2029]/g,
    (separator) => `\\u${separator.charCodeAt(0).toString(16)}`,
  );

const escapeCharacter = (character: string): string =>
  /[\\']/.test(character) ? `\\${character}` : `\\u${character.charCodeAt(0).toString(16).padStart(4, '0')}`;

/** Returns the expression for a text. No text can end the literal or run as code. */
export const quote = (text: unknown): string =>
  `'${String(text).replace(/[\\'\n\r\u2028\u2029]/g, escapeCharacter)}'`;

/** The class for the name of a colour; "default" has none. */
export const toColorClass = (color?: string | null, suffix = ''): string =>
  color && color !== 'default' ? `mox-${color}${suffix}` : '';
