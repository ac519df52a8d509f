/**
 * How far a task is: the further, the higher. Master data gives each status its order state, and companies have more of
 * them between these.
 */
export const OrderState = {
  /** The driver has the task; nothing is done yet. */
  ACCEPTED: 1005,
  /** The vehicle is there. */
  ARRIVED: 1050,
  /** The driver has begun to work on it. */
  WORKING: 1060,
  /** Nothing is left to do. */
  FINISHED: 1090,
  /** The vehicle has left. */
  DEPARTED: 1100,
  /** The dispatcher has taken it back. */
  DELETED: 1300,
} as const;
