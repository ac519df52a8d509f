/**
 * Returns settings with a single switch, here spelled `enabled`, set to off.
 */
export const alarmInfoText = () => ({ enabled: false });
