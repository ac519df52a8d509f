/**
 * How long a start waits for a storage that gives or takes nothing, in milliseconds. One that sleeps fails with the same words
 * as one that is worn.
 */

/** After this, a place is lost that cannot be read while most others of its file can. */
export const PLACE_PATIENCE = 10_000;
/** After this, all is lost that a browser's files do not give. */
export const FILE_PATIENCE = 30_000;
/** After this, a database is replaced that fails although its files are there. */
export const DATABASE_PATIENCE = 20_000;
/**
 * After this, the driver may try again. The next start waits anew, so this one must have come to an end with what is lost: also
 * on a slow device, which needs some seconds to save what can be read.
 */
export const LONGEST_START = FILE_PATIENCE + 15_000;
