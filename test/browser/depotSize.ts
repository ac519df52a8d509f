/**
 * The number of packages in the depot. The page that works on it and the test that kills the page both need these
 * numbers.
 */
export const PACKAGES = 400;
/** The number of packages that get a status in one piece of work. */
export const PACKAGES_AT_ONCE = 40;
