import { parse } from 'acorn';

/** ECMAScript as the oldest web view reads it. */
const ecmaVersion = 2017;

/** @param {string} code */
function syntaxErrorOf(code) {
  try {
    parse(code, { ecmaVersion });
  } catch (error) {
    const { message, pos } = /** @type {SyntaxError & { pos: number }} */ (error);
    return `${message}, near ${code.slice(Math.max(0, pos - 60), pos + 60)}`;
  }
}

/** @param {any} node */
const textOf = (node) =>
  node?.type === 'TemplateLiteral' && node.expressions.length === 0
    ? node.quasis[0].value.cooked
    : node?.type === 'Literal' && node.value;

/**
 * Regular expressions that the bundler turned into calls, because the target cannot read them as literals.
 * @param {unknown} node
 * @returns {string | undefined}
 */
function findNewerRegExp(node) {
  if (typeof node !== 'object' || node === null) return undefined;
  const { callee, arguments: args } = /** @type {any} */ (node);
  if (callee?.name === 'RegExp') {
    const source = textOf(args[0]);
    const literal = source && String(new RegExp(source, textOf(args[1]) || ''));
    if (literal && syntaxErrorOf(literal)) return `regular expression ${literal}`;
  }
  for (const child of Object.values(node)) {
    const found = findNewerRegExp(child);
    if (found) return found;
  }
}

/**
 * What the oldest web view could not parse in a script, if there is anything.
 * @param {string} code
 */
export function findNewerSyntax(code) {
  return syntaxErrorOf(code) ?? findNewerRegExp(parse(code, { ecmaVersion }));
}

/** Layouts, lengths and selectors that came later. The web view skips them, and the page falls apart. */
const NEWER_STYLES = [
  /[{;](?:display:(?:inline-)?grid|grid|gap|row-gap|column-gap|inset|aspect-ratio|place-|position:sticky)[^;}]*/,
  /[{;][^{};]*(?:\b(?:min|max|clamp)\(|\d[dls]v[hw]\b)[^;}]*/,
  /[^{};]*:(?:is|where|has|focus-visible|focus-within)\b[^{]*/,
];

/**
 * What the oldest web view would skip in minified styles, if there is anything.
 * @param {string} css
 */
export function findNewerStyles(css) {
  const rules = css.replace(/url\((?:"[^"]*"|[^)]*)\)/g, '');
  return NEWER_STYLES.map((pattern) => pattern.exec(rules)?.[0].replace(/^[{;]/, '')).find(Boolean);
}
