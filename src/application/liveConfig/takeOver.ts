/** A copy of what the host hands over: that belongs to another window, and the host goes on changing it. */
export const takeOver = <T>(value: T): T => (value === undefined ? value : JSON.parse(JSON.stringify(value)));
