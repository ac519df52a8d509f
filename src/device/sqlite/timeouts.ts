/**
 * Milliseconds that a start waits for a storage that does not work. It has to wait, because a storage that is asleep
 * fails with the same errors as a broken one.
 */

/** After this time, a part of a file that cannot be read is given up, if most other parts can be read. */
export const SECTOR_TIMEOUT = 10_000;
/** After this time, everything that still cannot be read from the files of a browser is given up. */
export const FILES_TIMEOUT = 30_000;
/** After this time, a database that fails is replaced, even if its files are there. */
export const DATABASE_TIMEOUT = 20_000;
/**
 * After this time, the driver may start the app again. A new start would have to wait from the beginning. So the
 * present one gets enough time to save the readable data, which takes some seconds on a slow device.
 */
export const START_TIMEOUT = FILES_TIMEOUT + 15_000;
