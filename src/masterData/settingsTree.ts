import { isSettingsTree, mergeSettings, type SettingsTree } from '../settings/forms/merge';
import { whenRead } from '../settings/forms/whenRead';

export { isSettingsTree, mergeSettings, type SettingsTree };

/** As `mergeSettings`, but a member is merged when it is first read: most modules never are. */
export function mergeWhenRead(base: SettingsTree, override: SettingsTree): SettingsTree {
  const members = new Set([...Object.keys(base), ...Object.keys(override)]);
  members.delete('__proto__');
  const changed = new Set(Object.keys(override));
  const only = (tree: SettingsTree, name: string) => ({ [name]: tree[name] });
  return whenRead(members, (name) =>
    changed.has(name) ? mergeSettings(only(base, name), only(override, name))[name] : base[name],
  );
}

/**
 * Whether pages and workflows can read a value as they read its default. An empty text takes a button away, and a text
 * may stand for a list of one.
 */
function isLikeDefault(value: unknown, normal: unknown): boolean {
  if (isSettingsTree(normal)) return isSettingsTree(value) || (value === '' && 'click' in normal);
  if (!Array.isArray(normal) || Array.isArray(value)) return true;
  return value !== null && !normal.some(isSettingsTree);
}

/**
 * The settings with the default in the place of each group or list that is none: a page would lack its buttons.
 *
 * @param onReplaced hears what was there, and where
 */
export function replaceUnusable(
  value: unknown,
  normal: unknown,
  path: string,
  onReplaced: (path: string, value: unknown) => void,
): unknown {
  // What a configuration does not name is the default itself.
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

/** The value at a dotted path. A value that has no members (nothing, null, false, 0, "") ends the way there. */
export function findSetting(tree: SettingsTree, path: string): unknown {
  let value: unknown = tree;
  for (const name of path.split('.')) {
    if (!value) return value;
    value = (value as SettingsTree)[name];
  }
  return value;
}
