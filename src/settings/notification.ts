/**
 * Turns notifications off with a single switch, in a new object per call.
 */
export const notification = () => ({ enable: false });
