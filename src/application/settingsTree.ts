import { isSettingsTree, mergeSettings, type SettingsTree } from '../settings/forms/merge';

export { isSettingsTree, mergeSettings, type SettingsTree };

/** The value at a dotted path. A value that has no members (nothing, null, false, 0, "") ends the way there. */
export function findSetting(tree: SettingsTree, path: string): unknown {
  let value: unknown = tree;
  for (const name of path.split('.')) {
    if (!value) return value;
    value = (value as SettingsTree)[name];
  }
  return value;
}
