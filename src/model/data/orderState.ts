/**
 * How far the work on a task is, as a growing number. Master data gives each status its order state. Companies may have
 * further order states between these.
 */
export const OrderState = {
  /** The driver has got the task, and has not begun with it. */
  ACCEPTED: 1005,
  /** The vehicle has arrived at the stop. */
  ARRIVED: 1050,
  /** The driver has begun to work on it. */
  WORKING: 1060,
  /** Nothing is left to do. */
  FINISHED: 1090,
  /** The vehicle has left the stop. */
  DEPARTED: 1100,
  /** The dispatcher has withdrawn the task. */
  DELETED: 1300,
} as const;
