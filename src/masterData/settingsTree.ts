import { createLazyObject } from '../settings/builders/createLazyObject';
import { isSettingsTree, mergeSettings, type SettingsTree } from '../settings/builders/merge';

export { isSettingsTree, mergeSettings, type SettingsTree };

/**
 * Merges like `mergeSettings`, but merges each member (the settings of a module) only when it is first read, because
 * most members are never read.
 */
export function mergeWhenRead(base: SettingsTree, override: SettingsTree): SettingsTree {
  const members = new Set([...Object.keys(base), ...Object.keys(override)]);
  members.delete('__proto__');
  const changed = new Set(Object.keys(override));
  const only = (tree: SettingsTree, name: string) => ({ [name]: tree[name] });
  return createLazyObject(members, (name) =>
    changed.has(name) ? mergeSettings(only(base, name), only(override, name))[name] : base[name],
  );
}

/**
 * Whether pages and workflows can use a value in the same way as its default. An empty text removes a button, and one
 * text may replace a list.
 */
function isLikeDefault(value: unknown, normal: unknown): boolean {
  if (isSettingsTree(normal)) return isSettingsTree(value) || (value === '' && 'click' in normal);
  if (!Array.isArray(normal) || Array.isArray(value)) return true;
  return value !== null && !normal.some(isSettingsTree);
}

/**
 * Returns the settings, with the default for each group or list that has an unusable value: otherwise, a page would
 * lack its buttons.
 *
 * @param onReplaced is called for each unusable value
 */
export function replaceUnusable(
  value: unknown,
  normal: unknown,
  path: string,
  onReplaced: (path: string, value: unknown) => void,
): unknown {
  // The configuration does not contain this setting. The value is the default itself, so there is nothing to check.
  if (value === normal) return value;
  if (!isLikeDefault(value, normal)) {
    onReplaced(path, value);
    return normal;
  }
  if (!isSettingsTree(value) || !isSettingsTree(normal)) return value;
  const replaced: SettingsTree = {};
  for (const name of Object.keys(value).filter((member) => member in normal)) {
    const member = replaceUnusable(value[name], normal[name], `${path}.${name}`, onReplaced);
    if (member !== value[name]) replaced[name] = member;
  }
  return Object.keys(replaced).length ? { ...value, ...replaced } : value;
}

/**
 * Returns the value at a dotted path. If a value on the way has no members (undefined, null, false, 0 or ""), it is
 * returned instead.
 */
export function findSetting(tree: SettingsTree, path: string): unknown {
  let value: unknown = tree;
  for (const name of path.split('.')) {
    if (!value) return value;
    value = (value as SettingsTree)[name];
  }
  return value;
}
