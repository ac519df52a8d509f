/** States of a task at the back-end, one bit each. Settings use these names. */
export const GROUPAGE_STATE = {
  OPEN: 0x1,
  IN_PROCESSING: 0x2,
  DONE: 0x4,
  SENT_TO_MDE: 0x8,
  TO_BE_DELETED: 0x10,
  DELETED: 0x20,
  DELETE_PROCESSED: 0x40,
  NOT_SEARCHABLE: 0x80,
  HANDOVER_TO_COMM_INSTANCE: 0x100,
  NEGATIVE: 0x200,
  REROUTED: 0x400,
  UPDATED: 0x800,
  REROUTED_PROCESSED: 0x1000,
  NOT_ACTIVE: 0x2000,
  MOVEMENT: 0x4000,
  DOCCAP_COMPLETE: 0x8000,
  PENDING: 0x10000,
  SYNCHRONIZATION: 0x20000,
  DISPATCHED: 0x40000,
  DELETE_TO_COMM_INSTANCE: 0x80000,
  REROUTE_TO_COMM_INSTANCE: 0x100000,
  DISPATCHED_NOT_ON_PLANDATE: 0x200000,
  NOT_APPROACHED: 0x400000,
  JUST_FOR_INFO: 0x800000,
  AUTOMATICALLY_CLOSED: 0x1000000,
  REFUSE_SETSTATUS: 0x2000000,
  REFUSE_CANCEL: 0x4000000,
  REFUSE_EDIT: 0x8000000,
  REFUSE_DISPATCH: 0x10000000,
  REFUSE_FOLLOWUP: 0x20000000,
  IGNORE_FURTHER_STATUS: 0x40000000,
  TRIGGER_FOLLOWUP: 0x80000000,
} as const;

/**
 * Returns the bit mask of the named states for requests, or null if none of the names is a state. The back-end expects
 * a signed number of 32 bits, which is negative if it contains the last state.
 */
export function getBitMaskFromArray(names?: string | readonly string[] | null): number | null {
  const named = typeof names === 'string' ? [names] : (names ?? []);
  let mask = 0;
  for (const [state, bit] of Object.entries(GROUPAGE_STATE)) if (named.includes(state)) mask |= bit;
  return mask || null;
}
