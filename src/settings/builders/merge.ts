/** Nested objects whose leaves are texts, numbers, booleans, lists and null. */
export type SettingsTree = { [name: string]: unknown };

export const isSettingsTree = (value: unknown): value is SettingsTree =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

/**
 * Returns a new tree with the members of both. Objects are merged member by member. Every other value of `override`,
 * including lists and null, replaces the one in `base`.
 */
export function mergeSettings(base?: SettingsTree | null, override?: SettingsTree | null): SettingsTree {
  if (!override) return base ?? {};
  const merged: SettingsTree = { ...base };
  for (const [name, value] of Object.entries(override)) {
    // Parsed JSON can hold a member of this name; writing it would replace the prototype.
    if (name === '__proto__') continue;
    const own = merged[name];
    merged[name] = isSettingsTree(own) && isSettingsTree(value) ? mergeSettings(own, value) : value;
  }
  return merged;
}
