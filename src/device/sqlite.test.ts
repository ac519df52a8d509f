/*
 * Runs the database layer against a test engine and checks both the results and the calls that
 * reach the engine. Before each test, a recording plugin is installed and a database with one
 * table is opened, whose unique column lets tests provoke failures. The tests cover how statements
 * are grouped into calls, rollback, value conversion, streaming, the order of actions, and
 * opening, copying and deleting.
 */
import { readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { beforeEach, describe, expect, test } from 'vitest';
import { createSqlitePlugin } from '../../platform/testing/sqlite';
import { type DatabaseImpl, deleteDatabase, initialize, openDatabase, type TransactionImpl } from './sqlite';
import type { ExecuteRequest, SQLitePlugin } from './sqlite/plugin';

const INSERT = 'INSERT INTO t (a) VALUES (?)';
/**
 * The results of work are collected although its type says void, so the queue test can await the
 * promises in the returned array.
 */
const repeat = (count: number, work: (index: number) => void) =>
  Array.from({ length: count }, (_, i) => work(i));

let database: DatabaseImpl;
let requests: ExecuteRequest[];
/** The calls that reached the engine: mode, number of statement texts, number of executions. */
const calls = () =>
  requests.map(({ mode, statements, executions }) => [mode, statements.length, executions.length]);

beforeEach(async () => {
  const engine = createSqlitePlugin();
  const recording: SQLitePlugin = {
    ...engine,
    execute(request, ...callbacks) {
      // Recorded before the engine runs it, so requests that fail are in the list too.
      requests.push(request);
      engine.execute(request, ...callbacks);
    },
  };
  requests = [];
  initialize(recording);
  database = await openDatabase('app');
  await database.execute('CREATE TABLE t (id INTEGER PRIMARY KEY, a UNIQUE)');
  // Drops the call that created the table, so that tests see just their own.
  requests = [];
});

const stored = async () =>
  (await database.execute<{ a: unknown }>('SELECT a FROM t ORDER BY id')).rows.map(({ a }) => a);

describe('calls of a transaction', () => {
  const nothing = () => undefined;
  const differentInserts = (transaction: TransactionImpl) =>
    repeat(150, (i) => transaction.execute(`INSERT INTO t (a) VALUES (${i})`));

  // In the expected calls, mode 4 marks a transaction sent as one call. Otherwise 1 comes first, 0
  // follows and 2 ends without statements. A call takes up to 100 texts and 1000 executions: 150
  // different texts become 100 and 50, and 1001 executions become 1000 and 1, while 150 executions
  // of one text fit a single call.
  test.each<[string, (transaction: TransactionImpl) => unknown, boolean, number[][]]>([
    ['nothing queued', nothing, false, []],
    ['nothing queued, nesting', nothing, true, []],
    ['one text', (tx) => repeat(150, (i) => tx.execute(INSERT, [i])), false, [[4, 1, 150]]],
    [
      'too many texts for a call',
      differentInserts,
      false,
      [
        [1, 100, 100],
        [0, 50, 50],
        [2, 0, 0],
      ],
    ],
    [
      'too many executions',
      (tx) => repeat(1001, (i) => tx.execute(INSERT, [i])),
      false,
      [
        [1, 1, 1000],
        [0, 1, 1],
        [2, 0, 0],
      ],
    ],
    [
      'queued by a callback',
      (tx) => tx.execute('SELECT 1', [], () => tx.execute(INSERT, [1])),
      true,
      [
        [1, 1, 1],
        [0, 1, 1],
        [2, 0, 0],
      ],
    ],
  ])('%s', async (_, body, allowNesting, expected) => {
    await database.transaction(body, { allowNesting });
    expect(calls()).toEqual(expected);
    // Each execution names its text by index. Counting the executed inserts and comparing them
    // with the stored rows shows that none was lost or run twice.
    const inserted = requests.flatMap(({ statements, executions }) =>
      executions.filter(([statement]) => statements[statement]!.startsWith('INSERT')),
    );
    expect(await stored()).toHaveLength(inserted.length);
  });
});

describe('a failing transaction leaves nothing behind', () => {
  const insertAndFail = (transaction: TransactionImpl) => {
    transaction.execute(INSERT, [2]);
    // The tests store 1 beforehand, so this violates the unique column after 2 was inserted. The
    // rollback has to remove the 2.
    transaction.execute(INSERT, [1]);
  };
  test.each<[string, (transaction: TransactionImpl) => unknown, boolean, string]>([
    ['statement, single call', insertAndFail, false, 'UNIQUE constraint failed'],
    ['statement, several calls', insertAndFail, true, 'UNIQUE constraint failed'],
    [
      'body',
      (tx) => {
        tx.execute(INSERT, [2]);
        throw new Error('body');
      },
      true,
      'body',
    ],
    [
      'callback',
      (tx) =>
        tx.execute(INSERT, [2], () => {
          // Thrown after the insert has run in the engine, so the row has to be undone there, not
          // merely left unsent.
          throw new Error('callback');
        }),
      true,
      'callback',
    ],
  ])('%s', async (_, body, allowNesting, message) => {
    await database.execute(INSERT, [1]);
    await expect(database.transaction(body, { allowNesting })).rejects.toThrow(message);
    expect(await stored()).toEqual([1]);
  });

  test('the callback of the failed statement is called first', async () => {
    const heard: unknown[] = [];
    const transaction = database.transaction((tx) => {
      tx.execute('SELECT 1', [], () => heard.push('success'));
      tx.execute('SELECT x', [], null, (error) => heard.push(error));
    });
    const error = await transaction.catch((reason) => reason);
    // The success callback of the first statement adds nothing, although that statement precedes
    // the failing one.
    expect(heard).toEqual([error]);
    expect(error).toMatchObject({ name: 'SQLError', statement: 'SELECT x' });
  });

  test('a transaction whose commit fails is rolled back', async () => {
    await database.execute('PRAGMA foreign_keys = on');
    const transaction = database.transaction(
      (tx) => {
        // The deferred constraint lets the insert of 99 pass without a parent row, so that the
        // commit is the first step to fail.
        tx.execute('CREATE TABLE child (t_id REFERENCES t (id) DEFERRABLE INITIALLY DEFERRED)');
        tx.execute('INSERT INTO child VALUES (99)');
      },
      { allowNesting: true },
    );
    await expect(transaction).rejects.toThrow(/^Failed to commit; .*FOREIGN KEY/);
    await expect(database.execute('SELECT * FROM child')).rejects.toThrow('no such table');
  });
});

test('a transaction refuses statements after its end, and writes if it is read-only', async () => {
  let ended!: TransactionImpl;
  const nested = database.transaction((tx) => {
    ended = tx;
    // Nesting is not allowed here, so the inner call throws within the callback, which rejects the
    // whole transaction.
    tx.execute('SELECT 1', [], () => tx.execute('SELECT 2'));
  });
  await expect(nested).rejects.toThrow('Transaction is in-progress');
  expect(() => ended.execute('SELECT 1')).toThrow('Transaction is finished');

  await database.readTransaction((tx) => tx.execute('PRAGMA integrity_check'));
  // The leading semicolon checks that a write is recognised behind an empty statement.
  const write = ' ; INSERT INTO t (a) VALUES (1)';
  await expect(database.readTransaction((tx) => tx.execute(write))).rejects.toMatchObject({
    message: 'Transaction is read-only, but query is not',
    statement: write,
  });
});

test('parameters are converted, and rows have the names of their columns', async () => {
  await database.transaction((tx) => tx.execute(INSERT, [true]));
  await database.transaction((tx) => {
    // Both undefined and null become NULL, which a unique column accepts repeatedly. The object is
    // stored as its string form.
    for (const value of [undefined, null, 1.5, "it's", { toString: () => 'text form' }])
      tx.execute(INSERT, [value]);
  });
  expect(await stored()).toEqual([1, null, null, 1.5, "it's", 'text form']);

  const { rows, insertId } = await database.execute('SELECT a AS alias FROM t');
  // The table has six rows, and item 3 is the fourth of them, 1.5. A select has no insertId, and
  // the next insert gets id 7.
  expect([rows.length, rows.item(3), insertId]).toEqual([6, { alias: 1.5 }, undefined]);
  expect(await database.execute(INSERT, ['x'])).toMatchObject({ insertId: 7, rowsAffected: 1 });
});

test('streamed rows are not in the result', async () => {
  await database.transaction((tx) => repeat(3, (i) => tx.execute(INSERT, [i])));
  const seen: unknown[] = [];
  await database.readTransaction((tx) =>
    tx.stream<{ a: number }>(
      'SELECT a FROM t',
      [],
      ({ a }) => seen.push(a),
      ({ rows }) => seen.push(rows.length),
    ),
  );
  // The values 0, 1 and 2 come from the row callback. The last 0 is the row count of the final
  // result.
  expect(seen).toEqual([0, 1, 2, 0]);
});

describe('queue', () => {
  test('ten actions run at the same time, in the order of their calls', async () => {
    const started: number[] = [];
    const all = repeat(11, (i) =>
      database.readTransaction((tx) => {
        started.push(i);
        tx.execute('SELECT 1');
      }),
    );
    // Checked without awaiting: ten bodies have already run, and the eleventh waits until an
    // action ends.
    expect(started).toHaveLength(10);
    await Promise.all(all);
    expect(started).toEqual([0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10]);
  });

  test('nothing runs between the calls of a transaction, not even an action that its own body requests', async () => {
    const others: Promise<void>[] = [];
    const insertLater = (value: number) =>
      others.push(database.transaction((tx) => tx.execute(INSERT, [value])));
    const large = database.transaction((tx) => {
      insertLater(-1);
      repeat(1500, (i) => tx.execute(INSERT, [i]));
    });
    insertLater(-2);
    await Promise.all([large, ...others]);
    // The large transaction takes three calls: 1000 inserts, 500 inserts and the end. The two
    // small ones follow with one call each, although one was requested while the large body was
    // still running.
    expect(calls().map(([mode]) => mode)).toEqual([1, 0, 2, 4, 4]);
  });

  test('close waits for earlier actions and refuses later ones', async () => {
    const before = database.transaction((tx) => tx.execute(INSERT, [1]));
    const closed = database.close();
    // The handle counts as closed from the call of close, even while the earlier transaction is
    // still to finish.
    await expect(database.transaction(() => undefined)).rejects.toThrow('Database is closed');
    await Promise.all([before, closed]);
    database = await openDatabase('app');
    expect(await stored()).toEqual([1]);
  });
});

test('a copy needs no other file and has the last commit', async () => {
  await database.execute(INSERT, ['the last']);
  const file = join(tmpdir(), `copy-${process.pid}.db`);
  await database.export(pathToFileURL(file).href);
  const bytes = readFileSync(file);
  rmSync(file);
  // Finding the text in the main file shows that the commit does not depend on a separate journal
  // file.
  expect(bytes.includes('the last')).toBe(true);
  // These two bytes mean that readers need no second file.
  expect([...bytes.subarray(18, 20)]).toEqual([1, 1]);
});

test('opening again replaces the open handle, deleting empties the database', async () => {
  const first = database;
  database = await openDatabase('app');
  await expect(first.execute('SELECT 1')).rejects.toThrow('Database is closed');
  // The table still exists but is empty, whereas after the deletion below even the table is gone.
  expect(await stored()).toEqual([]);
  await deleteDatabase('app');
  database = await openDatabase('app');
  await expect(stored()).rejects.toThrow('no such table');
});

test('without the plugin no database can be opened', async () => {
  initialize(undefined);
  await expect(openDatabase('app')).rejects.toMatchObject({
    name: 'PlatformError',
    message: 'Plugin not available',
  });
});
