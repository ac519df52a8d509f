/** The expression that gives a value. Line separators would end a text literal in old web views. */
export const toLiteral = (value: unknown): string =>
  JSON.stringify(value).replace(
    /[\u2028\u2029]/g,
    (separator) => `\\u${separator.charCodeAt(0).toString(16)}`,
  );

const escapeCharacter = (character: string): string =>
  /[\\']/.test(character) ? `\\${character}` : `\\u${character.charCodeAt(0).toString(16).padStart(4, '0')}`;

/** The expression that gives a text, whatever stands in it: it can neither end the literal nor run as code. */
export const quote = (text: unknown): string =>
  `'${String(text).replace(/[\\'\n\r\u2028\u2029]/g, escapeCharacter)}'`;

/** The class for the name of a colour; "default" has none. */
export const toColorClass = (color?: string | null, suffix = ''): string =>
  color && color !== 'default' ? `mox-${color}${suffix}` : '';
