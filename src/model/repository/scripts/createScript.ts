import script from './create.sql?raw';

/** The statements that create a database of the newest version. */
export const createScript: readonly string[] = script.split(';');

/** The version that the script gives to a database. */
export const scriptVersion = Number(/\(version, creation_date\) VALUES \((\d+)/.exec(script)?.[1] ?? -1);
