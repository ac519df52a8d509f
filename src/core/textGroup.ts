import i18next from 'i18next';

/** Returns all texts below a key in the current language, or an empty object if there are none. */
export function getTextGroup(key: string): Record<string, unknown> {
  const group: unknown = i18next.isInitialized ? i18next.t(key, { returnObjects: true }) : undefined;
  return typeof group === 'object' && group ? (group as Record<string, unknown>) : {};
}
