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

/** The value at a dotted path. A value that has no members (nothing, null, false, 0, "") ends the way there. */
export function findSetting(tree: SettingsTree, path: string): unknown {
  let value: unknown = tree;
  for (const name of path.split('.')) {
    if (!value) return value;
    value = (value as SettingsTree)[name];
  }
  return value;
}
