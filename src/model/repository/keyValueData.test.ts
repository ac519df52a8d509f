/*
 * Checks the values stored by name, the paired devices and the tour state. Creating a second
 * repository on the same plugin stands for a restart, so what it loads must come from the
 * database.
 */
import { expect, test } from 'vitest';
import { createSqlitePlugin } from '../../../platform/testing/sqlite';
import { startRepository } from './testing/startRepository';

test('values that are saved under a name survive a restart', async () => {
  const plugin = createSqlitePlugin();
  const repository = await startRepository(plugin);
  // The quote and the SQL in this value must come back as plain text, without being executed.
  await repository.savePersistantData('signerName', "O'Neill; DROP TABLE tour");
  await repository.savePersistantData('lastTourNo', '1');
  await repository.savePersistantData('lastTourNo', '2');
  await repository.savePersistantData('theme', '{}');
  await repository.deletePersistantData('theme');
  await repository.saveBluetoothDeviceData('00:11', 'Box', 'DRAVIK');
  await repository.saveTourState(3);

  const next = await startRepository(plugin);
  expect(await next.loadPersistantData('signerName')).toBe("O'Neill; DROP TABLE tour");
  expect(await next.loadPersistantData('lastTourNo')).toBe('2');
  expect(await next.loadPersistantData('theme')).toBeUndefined();
  expect(await next.loadBluetoothDeviceData('DRAVIK')).toEqual({ deviceAddress: '00:11', deviceName: 'Box' });
  expect(await next.loadTourState()).toBe(3);
});

test('values that were never saved are empty', async () => {
  const repository = await startRepository();
  expect(await repository.loadBluetoothDeviceData('HEADSET')).toEqual({ deviceAddress: '', deviceName: '' });
  expect(await repository.loadTourState()).toBeNull();
});

test('the texts of a group are replaced together, and other texts stay', async () => {
  const repository = await startRepository();
  const load = async () => Object.fromEntries(await repository.loadPersistantGroup('check'));
  // This name begins with 'check' but has no dot after it, so it is not part of the group and has
  // to survive all changes below.
  await repository.savePersistantData('checked', '1');
  await repository.savePersistantGroup(
    'check',
    new Map([
      ['check', 'a, b'],
      ['check.a', 'A'],
      ['check.b', 'B'],
    ]),
  );
  // Compared with the stored group, 'check' is replaced, 'check.a' is missing and gets deleted,
  // 'check.b' is undefined and keeps 'B', and 'check.c' is new.
  const change = new Map([
    ['check', 'b, c'],
    ['check.b', undefined],
    ['check.c', 'C'],
  ]);
  // The insert of 'check.c' comes last, after the deletion and the new text of 'check'. Its
  // failure shows that these earlier steps are undone as well.
  await repository.queryDatabase(
    `CREATE TRIGGER full BEFORE INSERT ON persistant_data WHEN NEW.name = 'check.c'
      BEGIN SELECT RAISE(ABORT, 'disk is full'); END`,
  );
  await expect(repository.savePersistantGroup('check', change)).rejects.toThrow();
  expect(await load()).toEqual({ check: 'a, b', 'check.a': 'A', 'check.b': 'B' });
  await repository.queryDatabase('DROP TRIGGER full');
  await repository.savePersistantGroup('check', change);
  expect(await load()).toEqual({ check: 'b, c', 'check.b': 'B', 'check.c': 'C' });
  // An empty map deletes the whole group.
  await repository.savePersistantGroup('check', new Map());
  expect([await load(), await repository.loadPersistantData('checked')]).toEqual([{}, '1']);
});
