/** The states of a damage, the worst first. */
const damageStatuses = ['ADDED', 'REPAIRED', 'ADDED_AND_REPAIRED', 'CLOSED'] as const;

export type DamageStatus = (typeof damageStatuses)[number];

/** Returns the worst state of several damages, or an empty text if there is none. */
export const worstDamage = (found: readonly unknown[]): DamageStatus | '' =>
  damageStatuses.find((status) => found.includes(status)) ?? '';
