/** The expression that gives a value. Line separators would end a text literal in old web views. */
export const toLiteral = (value: unknown): string =>
  JSON.stringify(value).replace(
    /[\u2028\u2029]/g,
    (separator) => `\\u${separator.charCodeAt(0).toString(16)}`,
  );

/** The expression that gives a name. */
export const quote = (name: unknown): string => `'${String(name).replace(/[\\']/g, '\\$&')}'`;

/** The class for the name of a colour; "default" has none. */
export const toColorClass = (color?: string | null, suffix = ''): string =>
  color && color !== 'default' ? `mox-${color}${suffix}` : '';
