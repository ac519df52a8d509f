interface Migration {
  version: number;
  sqls: readonly string[];
}

/** Appended to only, and always together with the same change of the create script. */
export const migrations: readonly Migration[] = [];

/** What brings a database of a version to the newest one; nothing when no migration is newer. */
export function getUpdateScript(version: number): string[] | undefined {
  const newer = migrations.filter((migration) => migration.version > version);
  const last = newer[newer.length - 1];
  if (!last) return undefined;
  const stamp = `UPDATE database_info SET version = ${last.version}, creation_date = strftime('%Y-%m-%dT%H:%M:%SZ', 'now')`;
  return ([] as string[]).concat(...newer.map(({ sqls }) => sqls), stamp);
}
