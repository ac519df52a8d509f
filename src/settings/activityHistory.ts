/**
 * Returns settings with a single switch, `enable`, which is off.
 */
export const activityHistory = () => ({ enable: false });
