import type { Repository } from './repository';
import { isOneOf, type Sql, sql } from './sql';

/** Returns the statement that saves a text, for transactions that also save other data. */
export const savePersistantSql = (name: string, value: string): Sql =>
  sql`INSERT OR REPLACE INTO persistant_data (name, value) VALUES (${name}, ${String(value)})`;

export const deletePersistantSql = (name: string): Sql =>
  sql`DELETE FROM persistant_data WHERE name = ${name}`;

/** Condition for the texts of a group. They have the name of the group, or names that begin with it and a dot. */
const isOfGroup = (group: string): Sql => sql`(name = ${group} OR name GLOB ${`${group}.*`})`;

/** Texts by their names. If a value is undefined, the stored text is kept. */
export type GroupTexts = ReadonlyMap<string, string | undefined>;

/** Returns the statements that replace the texts of a group. Texts that are not in the map are deleted. */
export function replacePersistantGroupSql(group: string, texts: GroupTexts): Sql[] {
  const names = Array.from(texts.keys());
  const changed = names.filter((name) => texts.get(name) !== undefined);
  return [
    sql`DELETE FROM persistant_data WHERE ${isOfGroup(group)} AND NOT ${isOneOf('name', names)}`,
    ...changed.map((name) => savePersistantSql(name, texts.get(name)!)),
  ];
}

/** Small values that are stored by name and survive a restart. */
export const keyValueData = {
  /** Returns the stored text with this name, or undefined if there is none. */
  async loadPersistantData(name: string): Promise<string | undefined> {
    return (await this.loadPersistantTexts([name])).get(name);
  },

  /** Returns the stored texts by their names. Names without a text are left out. */
  async loadPersistantTexts(names: string[]): Promise<Map<string, string>> {
    const known = this.preloadedRows.getTexts(names);
    if (known) return known;
    const rows = await this.select<{ name: string; value: string }>(
      sql`SELECT name, value FROM persistant_data WHERE ${isOneOf('name', names)}`,
    );
    return new Map(rows.map(({ name, value }) => [name, value] as const));
  },

  async savePersistantData(name: string, value: string): Promise<void> {
    await this.write(savePersistantSql(name, value));
  },

  async deletePersistantData(name: string): Promise<void> {
    await this.write(deletePersistantSql(name));
  },

  /** Returns the texts of a group by their names. */
  async loadPersistantGroup(group: string): Promise<Map<string, string>> {
    const rows = await this.select<{ name: string; value: string }>(
      sql`SELECT name, value FROM persistant_data WHERE ${isOfGroup(group)}`,
    );
    return new Map(rows.map(({ name, value }) => [name, value] as const));
  },

  /** Replaces the texts of a group. Either all of them are stored, or nothing changes. */
  async savePersistantGroup(group: string, texts: GroupTexts): Promise<void> {
    await this.write(replacePersistantGroupSql(group, texts));
  },

  saveRegistrationState(value: string): Promise<void> {
    return this.savePersistantData('registrationState', value);
  },

  loadRegistrationState(): Promise<string | undefined> {
    return this.loadPersistantData('registrationState');
  },

  /** Saves the paired Bluetooth device of a kind. If address and name are empty, no device is paired. */
  async saveBluetoothDeviceData(address: string, name: string, kind: string): Promise<void> {
    await this.write(
      sql`INSERT OR REPLACE INTO bluetooth_devices (address, name, mox_type) VALUES (${address}, ${name}, ${kind})`,
    );
  },

  /** Deletes the paired device of a kind if its name is stored without an address. */
  async forgetNamedBluetoothDevice(kind: string): Promise<void> {
    await this.write(sql`DELETE FROM bluetooth_devices WHERE mox_type = ${kind} AND address = ''`);
  },

  async loadBluetoothDeviceData(kind: string): Promise<{ deviceAddress: string; deviceName: string }> {
    const [row] = await this.select<{ address: string; name: string }>(
      sql`SELECT address, name FROM bluetooth_devices WHERE mox_type = ${kind}`,
    );
    return { deviceAddress: row?.address ?? '', deviceName: row?.name ?? '' };
  },

  async saveTourState(state: number): Promise<void> {
    await this.write(sql`INSERT OR REPLACE INTO tour (id, state) VALUES (1, ${state})`);
  },

  async loadTourState(): Promise<number | null> {
    const [row] = await this.select<{ state: number }>(sql`SELECT state FROM tour`);
    return row?.state ?? null;
  },
} satisfies ThisType<Repository>;
