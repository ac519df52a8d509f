/** Copies an object of the host page, because it belongs to another window and the host page may change it later. */
export const copyFromHost = <T>(value: T): T =>
  value === undefined ? value : JSON.parse(JSON.stringify(value));
