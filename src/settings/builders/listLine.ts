/** One of up to three texts side by side in a line of a list row; both fields are expressions. */
export interface ListLinePart {
  i18n: string;
  css: string;
}

export function listLine(part1 = '', part2 = '', part3 = '') {
  const part = (i18n: string): ListLinePart => ({ i18n, css: '' });
  return { part1: part(part1), part2: part(part2), part3: part(part3) };
}
