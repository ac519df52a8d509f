/**
 * Milliseconds that a start waits for a storage that does not work. It has to wait, because a storage that is asleep
 * fails with the same errors as a broken one.
 */

/** After this time, a part of a file is given up if it cannot be read although most others can. */
export const SECTOR_TIMEOUT = 10_000;
/** After this time, everything is given up that cannot be read from the files of a browser. */
export const FILES_TIMEOUT = 30_000;
/** After this time, a database that fails is replaced, even if its files are there. */
export const DATABASE_TIMEOUT = 20_000;
/**
 * After this time, the driver may start the app again. That start waits from the beginning, so this one must first have
 * saved what can be read, which takes some seconds on a slow device.
 */
export const START_TIMEOUT = FILES_TIMEOUT + 15_000;
