/** What both sides of a test know: the page that works on a depot, and who kills it. */
export const PACKAGES = 400;
/** They get a status within one piece of work. */
export const PACKAGES_AT_ONCE = 40;
