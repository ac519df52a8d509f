/*
 * Tests how versions of master data are saved, listed, activated and deleted, with a repository
 * that is started before each test. `save` fills in defaults, so that a test names just what
 * matters to it. `list` reduces the result to texts such as "2.1/b", with the version of the app
 * first. Types other than the default `settings` show that an operation on one type leaves the
 * others alone.
 */
import { beforeEach, expect, test } from 'vitest';
import type { MasterDataFilter } from '../../contracts/model';
import { moment } from '../../core/date';
import type { Repository } from './repository';
import { startRepository } from './testing/startRepository';

let repository: Repository;
beforeEach(async () => {
  repository = await startRepository();
});

const day = (offset: number) => moment().add(offset, 'days');

interface Version {
  app?: string;
  label?: string;
  /** The times in days from now. */
  planned?: number;
  activated?: number;
  active?: 0 | 1;
  type?: string;
}

async function save(...versions: Version[]): Promise<void> {
  // Saves one after the other, because a later version can replace or deactivate an earlier one.
  for (const { app = '2.1', label = '1', planned, activated, active = 0, type = 'settings' } of versions) {
    const [plannedDate, activationDate] = [planned, activated].map((offset) =>
      offset === undefined ? null : day(offset),
    );
    await repository.saveMasterData(app, label, { label }, plannedDate, activationDate, active, type);
  }
}

const list = async (filter: MasterDataFilter = {}) =>
  (await repository.loadMasterData(filter)).map(
    ({ softwareVersion, version }) => `${softwareVersion}/${version}`,
  );

test('a version replaces the same one, and a new active version the former one', async () => {
  await save({ label: 'a', active: 1, activated: -2 }, { type: 'setting_', label: 'b', active: 1 });
  // The third version replaces the first, as both are for 2.1 and have no planned time, and it
  // deactivates `a`. The `b` for 2.2 is a version of its own.
  await save({ label: 'b' }, { label: 'b', app: '2.2' }, { label: 'b', active: 1, activated: -1 });
  expect(await list({ mdType: 'settings' })).toEqual(['2.1/b', '2.1/a', '2.2/b']);
  const [active, ...others] = await repository.loadMasterData({ mdType: 'settings', active: 1 });
  expect(active).toMatchObject({
    content: { label: 'b' },
    softwareVersion: '2.1',
    plannedActivationDate: null,
  });
  expect(active.activationDate?.isBefore(moment())).toBe(true);
  expect(others).toEqual([]);
  expect(await list({ mdType: '%', active: 1 })).toHaveLength(2);
  // In SQL, `=` with null matches no row, although none of these versions has a planned time.
  expect(await list({ plannedActivationDate: null })).toEqual([]);
  expect((await repository.loadMasterData({}, true))[0]).not.toHaveProperty('content');
});

test('planned versions replace neither the active one nor each other, even with the same label', async () => {
  await save(
    { label: '0', active: 1, activated: -1 },
    { label: '0', planned: 1 },
    { label: '0', planned: 2 },
  );
  // The active version comes first, as SQLite sorts missing activation dates last in descending
  // order.
  const versions = await repository.loadMasterData({});
  expect(versions.map(({ active, plannedActivationDate }) => [active, !!plannedActivationDate])).toEqual([
    [1, false],
    [0, true],
    [0, true],
  ]);
});

test('the next planned version is activated; an unknown one leaves the active one as it is', async () => {
  await save({ label: 'a', active: 1, activated: -1 }, { label: 'was active', planned: -9, activated: -8 });
  // `next` comes before `later`. The version for 2.2 is for another app version, and `was active`
  // is no candidate because it has an activation date.
  await save({ label: 'later', planned: 2 }, { label: 'next', planned: 1 }, { app: '2.2', planned: 0 });
  const next = await repository.getPlannedActivationDateFromMasterData('2.1', 'settings');
  const [planned] = await repository.loadMasterData({ version: 'next' });
  expect(next).toEqual({
    id: planned.id,
    plannedActivationDate: planned.plannedActivationDate?.toISOString(),
  });

  // Neither an unknown id nor a known id with the wrong type may deactivate `a`.
  await repository.setMasterDataActive(99, 'settings', 1);
  await repository.setMasterDataActive(planned.id, 'vehicle', 1);
  expect(await list({ active: 1 })).toEqual(['2.1/a']);
  const time = await repository.setMasterDataActive(planned.id, 'settings', 1);
  expect(await list({ active: 1, activationDate: moment(time) })).toEqual(['2.1/next']);
  expect(await repository.getPlannedActivationDateFromMasterData('2.1', 'vehicle')).toBeNull();
});

test('the newest three former versions for this app are kept, and all others that may still be needed', async () => {
  // `old` is deleted because 2.0 is older than 2.1, while `in use` is protected by being active.
  // 2.10 counts as newer than 2.1.
  await save(
    { app: '2.0', label: 'old' },
    { app: '2.0', label: 'in use', active: 1 },
    { app: '2.10', label: 'newer' },
  );
  // Saved out of order, so that the activation date decides and not the row id: 1, 2 and 3 stay, 4
  // and 5 go.
  for (const age of [3, 1, 5, 2, 4]) await save({ label: `${age}`, planned: -age, activated: -age });
  // `never` has neither date, so it is sorted behind the five former versions and is deleted as
  // well.
  await save(
    { label: 'due', planned: -0.01 },
    { label: 'never' },
    { label: 'planned', planned: 0.01 },
    { type: 'other', app: '1' },
  );
  await repository.deleteOldMasterData('2.1', 'settings');
  expect((await list()).sort()).toEqual(
    ['2.0/in use', '2.1/1', '2.1/2', '2.1/3', '2.1/due', '2.10/newer', '2.1/planned', '1/1'].sort(),
  );
});
