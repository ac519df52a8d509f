// @vitest-environment jsdom
import { webcrypto } from 'node:crypto';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { dayTour } from '../../backend/tours';
import { createSqlitePlugin } from '../../platform/testing/sqlite';
import { provideServices } from '../application/providedServices';
import { type BaseConfig, mox } from '../contracts/mox';
import { AppInfo } from '../core/appInfo';
import { moment } from '../core/date';
import { Container } from '../core/dependencyInjection';
import { FirstPage } from '../core/firstPage';
import { Signal } from '../core/signal';
import type { SQLitePlugin } from '../device/sqlite/plugin';
import { MdSettings } from '../masterData/mdSettings';
import { allTexts } from '../translations/defaultTranslations';
import { Registration } from './data/registrationRecord';
import { Model } from './model';
import { Repository, SendState } from './repository/repository';
import { startRepository } from './repository/testing/startRepository';
import { recreateModelParts } from './testing/recreateModelParts';
import { storeTours } from './testing/storeTours';
import { GroupageCache } from './tourData/groupageCache';

Object.defineProperty(globalThis, 'crypto', { value: webcrypto });
// These tests load no language scripts, so all languages are set here.
mox.languages = {};
for (const [code, texts] of Object.entries(allTexts))
  mox.languages[code] = { texts, addDateNames: () => undefined };

beforeEach(() => {
  vi.useFakeTimers({ now: new Date(2026, 2, 10, 12), toFake: ['Date', 'setInterval', 'clearInterval'] });
  return () => vi.useRealTimers();
});

/** Starts the model on a device that has only a database. */
async function start(plugin: SQLitePlugin, type: BaseConfig['env']['type'] = 'ENTERPRISE'): Promise<Model> {
  const repository = await startRepository(plugin);
  Container.provide(Repository, () => repository);
  recreateModelParts();
  Container.provide(Model, () => new Model());
  provideServices();
  Container.get(AppInfo).type = type;
  const model = Container.get(Model);
  // The web service is still the one of the earlier start, so its lock is reset.
  model.webService.setDataLock(false);
  await model.initialize('App', 'QORE');
  return model;
}

const describeState = (model: Model) => ({
  transponder: model.getTransponderNo(),
  tour: [model.getTourState(), model.getLastTourState(), model.getTourContextNo()],
  activities: model.getActivities().map(({ value }) => value),
  pause: model.getActiveDriverPause()?.startTime?.toISOString(),
  authentication: model.getLastKnownAuthenticationState(),
  isTraining: model.isTrainingModeEnabled(),
  isLocked: model.getDataLock(),
  isChecked: model.getVehicleCheckDone(),
});

test('the state of a device is the same after a restart', async () => {
  const plugin = createSqlitePlugin();
  const model = await start(plugin);
  model.saveActivity({ value: 'DRV', timestamp: moment().toISOString() }, true);
  model.authentication.onAuthenticationStateChanged('blocked');
  model.invokeDataLock(true);
  model.setTrainingMode(true);
  await Promise.all([
    model.setTransponderNo('T1'),
    model.setTourState(5),
    model.setLastTourState(4),
    model.setTourContextNo('C1'),
    model.saveActiveDriverPause({ startTime: moment('2026-03-10T11:00:00Z') }),
    model.setVehicleCheckDone(true),
  ]);
  await expect.poll(() => model.isTrainingModeEnabled()).toBe(true);
  const before = describeState(model);
  expect(before).toEqual({
    transponder: 'T1',
    tour: [5, 4, 'C1'],
    activities: ['DRV'],
    pause: '2026-03-10T11:00:00.000Z',
    authentication: 'blocked',
    isTraining: true,
    isLocked: true,
    isChecked: true,
  });

  expect(describeState(await start(plugin))).toEqual(before);
  expect(
    describeState(await start(plugin, 'VEHICLECHECK')),
    'a data lock does not apply to vehicle checks',
  ).toEqual({
    ...before,
    isLocked: false,
  });
  expect((await start(plugin)).getDataLock(), 'the last start has deleted the lock').toBe(false);

  vi.setSystemTime(new Date(2026, 2, 11, 6));
  const nextDay = await start(plugin);
  expect(nextDay.getVehicleCheckDone()).toBe(false);
  expect(nextDay.getLastVehicleCheck().timestamp).toMatch(/^2026-03-10/);
});

test('the app starts even if texts in the database are damaged', async () => {
  const plugin = createSqlitePlugin();
  const repository = await startRepository(plugin);
  for (const name of ['activities', 'lastVehicleCheckDone', 'driverPauseObj', 'lastTourState'])
    await repository.savePersistantData(name, '{"half":');
  const model = await start(plugin);
  expect(describeState(model)).toMatchObject({ tour: [0, 0, ''], activities: [], isChecked: false });
});

test('a later start reads the database only once, and values that are written afterwards are read correctly', async () => {
  const plugin = createSqlitePlugin();
  await start(plugin);
  const execute = vi.spyOn(plugin, 'execute');
  const model = await start(plugin);
  // This start opens the database twice, so the first call is skipped.
  const questions = execute.mock.calls.slice(1).map(([{ statements }]) => statements);
  expect(questions.slice(1), 'what the start reads belongs in preloadedRows.ts').toEqual([]);

  await model.savePersistantData('theme', 'dark');
  await model.repository.saveTourState(7);
  expect(await model.loadPersistantData('theme')).toBe('dark');
  expect(await model.repository.loadTourState()).toBe(7);
});

test('the first page does not wait for tours, and everything that needs them starts later', async () => {
  const plugin = createSqlitePlugin();
  const repository = await startRepository(plugin);
  await storeTours(repository, new GroupageCache(), new Registration(), [dayTour]);
  // The driver had just opened a stop when the app ended. No screen can resume this processing.
  const lost = repository.nextAutoId('processing');
  await repository.beginProcessing(lost, 1, 'lost', null, false, null, null);

  const pageShown = new Signal<[viewId: string]>();
  vi.stubGlobal('requestAnimationFrame', (callback: () => void) => callback());
  const count = ({ groupageCache }: Model) => groupageCache._data.uni().length;
  const startUntilPage = async () => {
    Container.get(FirstPage).expect(pageShown, () => undefined);
    const model = await start(plugin);
    expect(count(model)).toBe(0);
    return model;
  };
  const model = await startUntilPage();
  pageShown.dispatch('mainpage');
  await expect.poll(() => model.toursToCome).toBeUndefined();
  expect(count(model)).toBe(60);
  const open = await model.repository.getProcessingsBySendState(SendState.SEND_STATE_IN_PROGRESS);
  expect(open).toEqual([]);

  const next = await startUntilPage();
  await next.toursToCome!();
  expect(count(next), 'the tours were needed before the first page').toBe(60);

  const last = await startUntilPage();
  last.toursToCome!();
  await last.deleteGroupageData();
  expect([count(last), await last.repository.hasTours()], 'deleted while they were read').toEqual([0, false]);
});

test('the app starts with unusable settings, and the other settings take effect', async () => {
  const settings = Container.get(MdSettings);
  onTestFinished(() => settings.overrideSettings(null));
  settings.overrideSettings({
    core: { groupage: { initialTourState: 3 } },
    timeControlledTask: { enable: true, entries: 7 },
  });
  expect((await start(createSqlitePlugin())).getTourState()).toBe(3);
});

test('the app starts although the storage has no room for training mode, which begins later', async () => {
  const plugin = createSqlitePlugin();
  await (await startRepository(plugin)).savePersistantData('trainingMode', 'true');
  const keeping = vi.spyOn(Repository.prototype, 'backUpRealData').mockRejectedValueOnce(new Error('full'));
  onTestFinished(() => keeping.mockRestore());
  const model = await start(plugin);
  await expect.poll(() => model.isTrainingModeEnabled()).toBe(true);
  expect(keeping).toHaveBeenCalledTimes(2);
});
