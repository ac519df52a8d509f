/*
 * Exercises the SQL engine through its plugin interface and judges each call by its reported
 * results and by what a later query finds. A new plugin opens `app` before each test, with a table
 * `t` that holds the single row a = 1, so inserting 1 again provokes a UNIQUE failure. `run` turns
 * texts into one request. `stored` reads on the same connection and would also see uncommitted
 * rows, so the tests end or abandon a transaction before they call it.
 */
import { beforeEach, expect, test } from 'vitest';
import {
  ExecuteMode,
  type Execution,
  type ResultEntry,
  type SQLitePlugin,
} from '../../src/device/sqlite/plugin';
import { createSqlitePlugin } from '../testing/sqlite';

const { Plain, Begin, Commit, Rollback, Atomic } = ExecuteMode;
let plugin: SQLitePlugin;

/** Runs each text once, or once for each of the parameters that follow it. */
const run = (mode: ExecuteMode, ...texts: (string | [string, ...number[]])[]): Promise<ResultEntry[]> =>
  new Promise((resolve, reject) => {
    const statements = texts.map((text) => (typeof text === 'string' ? text : text[0]));
    // Each execution is the index of its text, then its parameter: `['INSERT …', 2, 3]` as first
    // text gives `[0, 2]` and `[0, 3]`.
    const executions = texts.flatMap((text, index): Execution[] =>
      typeof text === 'string' ? [[index]] : text.slice(1).map((param) => [index, param as number]),
    );
    plugin.execute({ name: 'app', mode, statements, executions }, resolve, reject);
  });

const stored = async () => {
  const [{ rows }] = (await run(Plain, 'SELECT a FROM t ORDER BY a')) as [ResultEntry];
  return rows!.map((row) => row.a);
};

beforeEach(async () => {
  plugin = createSqlitePlugin();
  await plugin.open({ name: 'app' });
  await run(Atomic, 'CREATE TABLE t (id INTEGER PRIMARY KEY, a UNIQUE)', ['INSERT INTO t (a) VALUES (?)', 1]);
});

test('each statement reports only its own row id and number of changed rows', async () => {
  const results = await run(
    Atomic,
    ['INSERT INTO t (a) VALUES (?)', 2, 3],
    'SELECT last_insert_rowid() AS last',
    'UPDATE t SET a = a + 10',
    'CREATE TABLE other (id)',
    ['INSERT OR IGNORE INTO t (a) VALUES (?)', 11],
    ['INSERT INTO t (a) VALUES (?) ON CONFLICT DO UPDATE SET a = 20', 11],
    'SELECT last_insert_rowid() AS last',
  );
  // The updates turn 1, 2, 3 into 11, 12, 13, so the ignored insert of 11 adds nothing, and the
  // upsert changes that row instead of adding one.
  expect(results.map(({ insertId, rowsAffected }) => [insertId, rowsAffected])).toEqual([
    [2, 1],
    [3, 1],
    [undefined, 0],
    [undefined, 3],
    [undefined, 0],
    [undefined, 0],
    [undefined, 1],
    [undefined, 0],
  ]);
  expect(results.map(({ rows }) => rows?.[0]?.last).filter(Boolean)).toEqual([3, 3]);
});

test('an atomic call with a failing statement changes nothing and reports no success', async () => {
  const results = await run(Atomic, ['INSERT INTO t (a) VALUES (?)', 2, 1, 3]);
  // Value 1 at index 1 fails and comes first. Index 0 was rolled back, and index 2 never ran.
  expect(results.map(({ idx, type }) => [idx, type])).toEqual([
    [1, 'failure'],
    [0, 'failure'],
    [2, 'failure'],
  ]);
  expect(results[0]).toMatchObject({
    message: expect.stringContaining('UNIQUE constraint failed: t.a'),
    statement: 'INSERT INTO t (a) VALUES (?)',
  });
  expect(await stored()).toEqual([1]);
});

test('a transaction of several calls takes effect with its commit', async () => {
  await run(Begin, ['INSERT INTO t (a) VALUES (?)', 2]);
  const results = await run(Plain, ['INSERT INTO t (a) VALUES (?)', 3, 1, 4]);
  // Plain does not roll back by itself: 2 and 3 stay pending until the Rollback below.
  expect(results.map(({ type }) => type)).toEqual(['success', 'failure', 'failure']);
  await run(Rollback);
  expect(await stored()).toEqual([1]);

  await run(Begin, ['INSERT INTO t (a) VALUES (?)', 2]);
  await run(Plain, ['INSERT INTO t (a) VALUES (?)', 3]);
  await run(Commit);
  // After a commit no transaction is open, so this must do nothing instead of failing.
  await run(Rollback);
  expect(await stored()).toEqual([1, 2, 3]);
});

test('a failed commit is undone and does not block the next transaction', async () => {
  // SQLite ignores this setting inside a transaction, so it has to come before Begin.
  await run(Plain, 'PRAGMA foreign_keys = on');
  // The deferred reference to the absent row 99 is checked only at the commit, so both statements
  // succeed at first.
  const breaksReference = [
    'CREATE TABLE child (t_id REFERENCES t (id) DEFERRABLE INITIALLY DEFERRED)',
    'INSERT INTO child VALUES (99)',
  ];
  await run(Begin, ...breaksReference);
  await expect(run(Commit)).rejects.toThrow('FOREIGN KEY');

  // Here the commit belongs to the call that runs the statements, so its error arrives as results,
  // not as a rejection.
  const results = await run(Atomic, ...breaksReference);
  expect(results.map(({ type }) => type)).toEqual(['failure', 'failure']);

  await run(Begin, ['INSERT INTO t (a) VALUES (?)', 2]);
  await run(Commit);
  expect(await stored()).toEqual([1, 2]);
});

test('nothing of a transaction is written if the engine has ended it', async () => {
  // The conflict on 1 makes the engine end the transaction. Without a check, the next insert would
  // be committed on its own.
  await run(Begin, ['INSERT INTO t (a) VALUES (?)', 2], ['INSERT OR ROLLBACK INTO t (a) VALUES (?)', 1]);
  const results = await run(Plain, ['INSERT INTO t (a) VALUES (?)', 3]);
  expect(results).toMatchObject([{ type: 'failure', message: 'The transaction has ended' }]);
  // Until this call, even the query in `stored` would be refused.
  await run(Rollback);
  expect(await stored()).toEqual([1]);
});

test('references to a table stay the same while it is rebuilt under a temporary name', async () => {
  await run(
    Atomic,
    'CREATE TABLE child (t_id REFERENCES t (id))',
    'ALTER TABLE t RENAME TO tmp_t',
    'CREATE TABLE t (id INTEGER PRIMARY KEY, a, b)',
    'INSERT INTO t (id, a) SELECT id, a FROM tmp_t',
    'DROP TABLE tmp_t',
  );
  const [references] = await run(Plain, 'PRAGMA foreign_key_list(child)');
  expect(references!.rows).toMatchObject([{ table: 't' }]);
  expect(await stored()).toEqual([1]);
});

test('a text may have comments after its statement, but no second statement', async () => {
  // The second text is refused before its SELECT runs.
  const results = await run(Plain, 'SELECT 1; /* a */ -- b', 'SELECT 1; DELETE FROM t');
  expect(results.map(({ type }) => type)).toEqual(['success', 'failure']);
});

test('a closed database keeps its content until it is deleted', async () => {
  // Closing with an open transaction discards the 2.
  await run(Begin, ['INSERT INTO t (a) VALUES (?)', 2]);
  await plugin.close({ name: 'app' });
  await expect(run(Plain, 'SELECT 1')).rejects.toThrow('not open');
  await plugin.open({ name: 'app' });
  expect(await stored()).toEqual([1]);

  await plugin.delete({ name: 'app' });
  await plugin.open({ name: 'app' });
  expect(await run(Plain, 'SELECT a FROM t')).toMatchObject([{ type: 'failure' }]);
});
