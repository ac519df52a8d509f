import { parse } from 'acorn';

/** The version of ECMAScript that the oldest web view supports. */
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
 * Finds newer regular expressions. The bundler has turned them into calls of `RegExp`, because the target cannot parse
 * them as literals.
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
 * Returns the first part of a script that the oldest web view cannot parse, or undefined if there is none.
 * @param {string} code
 */
export function findNewerSyntax(code) {
  return syntaxErrorOf(code) ?? findNewerRegExp(parse(code, { ecmaVersion }));
}

/**
 * Layouts, lengths and selectors that the oldest web view does not know. It would ignore them, and the page would look
 * broken.
 */
const NEWER_STYLES = [
  /[{;](?:display:(?:inline-)?grid|grid|gap|row-gap|column-gap|inset|aspect-ratio|place-|position:sticky)[^;}]*/,
  /[{;][^{};]*(?:\b(?:min|max|clamp)\(|\d[dls]v[hw]\b)[^;}]*/,
  /[^{};]*:(?:is|where|has|focus-visible|focus-within)\b[^{]*/,
];

/**
 * Returns the first part of minified styles that the oldest web view would ignore, or undefined if there is none.
 * @param {string} css
 */
export function findNewerStyles(css) {
  const rules = css.replace(/url\((?:"[^"]*"|[^)]*)\)/g, '');
  return NEWER_STYLES.map((pattern) => pattern.exec(rules)?.[0].replace(/^[{;]/, '')).find(Boolean);
}
