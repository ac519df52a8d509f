import i18next from 'i18next';

/** All texts below a key in the language in use; none where the language has no such group. */
export function getTextGroup(key: string): Record<string, unknown> {
  const group: unknown = i18next.isInitialized ? i18next.t(key, { returnObjects: true }) : undefined;
  return typeof group === 'object' && group ? (group as Record<string, unknown>) : {};
}
