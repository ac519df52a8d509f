/**
 * Flags that classify a status for the device and the back-end. A status contains the names of its flags. The database
 * stores the sum of their bits.
 */
export const groupFlagBitmask = {
  CUSTOMER_DONE: 1,
  TECHNICAL: 2,
  INTERNAL: 4,
  NOT_CURRENT: 8,
  MULTIPLE: 16,
  DELETED: 32,
} as const;

export type GroupFlag = keyof typeof groupFlagBitmask;

/** Returns the sum of the bits. Names without a bit are left out. */
export const toGroupFlagBits = (names: readonly string[]): number =>
  names.reduce((bits, name) => bits | (groupFlagBitmask[name as GroupFlag] ?? 0), 0);

export const fromGroupFlagBits = (bits: number | null | undefined): GroupFlag[] =>
  (Object.keys(groupFlagBitmask) as GroupFlag[]).filter((name) => (bits ?? 0) & groupFlagBitmask[name]);
