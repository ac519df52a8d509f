/** What became of a damage, the worst first. */
const damageStatuses = ['ADDED', 'REPAIRED', 'ADDED_AND_REPAIRED', 'CLOSED'] as const;

export type DamageStatus = (typeof damageStatuses)[number];

/** How several damages are shown together; empty when there is none. */
export const worstDamage = (found: readonly unknown[]): DamageStatus | '' =>
  damageStatuses.find((status) => found.includes(status)) ?? '';
