/** Functions for the database of the app that runs in a page. */
import type { Page } from 'playwright-core';
import type { ResultEntry } from '../../src/device/sqlite/plugin';

export const runSql = (page: Page, statement: string): Promise<Record<string, unknown>[]> =>
  page.evaluate(
    (sql) =>
      new Promise((resolve, reject) => {
        const request = { name: 'app', mode: 0, statements: [sql], executions: [[0]] as [number][] };
        const found: Record<string, unknown>[] = [];
        const take = (entries: ResultEntry[]) => {
          for (const { type, rows = [], message } of entries) {
            found.push(...rows);
            if (type === 'success') resolve(found);
            if (type === 'failure') reject(new Error(message));
          }
        };
        window.mox.platform.sqlite!.execute(request, take, reject);
      }),
    statement,
  );

/** Returns how many requests wait in the queue. */
export async function countWaiting(page: Page): Promise<unknown> {
  const [{ count }] = await runSql(page, 'SELECT COUNT(*) AS count FROM webservice_queue');
  return count;
}

/** Makes the database refuse new rows of a table, as on a full device, until the returned function is called. */
export async function refuseRows(
  page: Page,
  table: string,
  condition = '1',
): Promise<() => Promise<unknown>> {
  await runSql(
    page,
    `CREATE TRIGGER full BEFORE INSERT ON ${table} WHEN ${condition}
      BEGIN SELECT RAISE(ABORT, 'database or disk is full'); END`,
  );
  return () => runSql(page, 'DROP TRIGGER full');
}

/** Restarts the app with these settings, as if the back-end had sent them. */
export async function configure(page: Page, settings: object): Promise<void> {
  const content = JSON.stringify(settings).replace(/'/g, "''");
  await runSql(
    page,
    `INSERT INTO master_data (software_version, version, content, activation_date, active, md_type)
      VALUES ('', '0', '${content}', '2026-01-01T00:00:00Z', 1, 'settings')`,
  );
  await page.reload();
}
