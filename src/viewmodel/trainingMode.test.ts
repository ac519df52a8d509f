// @vitest-environment jsdom
/**
 * Plays random days with training mode in the middle. Whatever the driver practises, the device is afterwards as it was
 * before.
 */
import { expect, test, vi } from 'vitest';
import { moment } from '../core/date';
import { Container } from '../core/dependencyInjection';
import { createRandom } from '../core/testing/random';
import { AddInfo } from '../model/data/addInfo';
import { Image } from '../model/data/image';
import { LoadingUnit } from '../model/data/loadingUnit';
import { Message } from '../model/data/message';
import { MiscItem } from '../model/data/miscItem';
import { UNFINISHED_CHECK } from '../model/data/unfinishedCheck';
import type { Model } from '../model/model';
import { ModelParts } from '../model/modelParts';
import { appServices } from '../model/testing/recreateModelParts';
import { workAtStop } from '../model/testing/workAtStop';
import { startBackendAndDevice } from './testing/startBackendAndDevice';
import { statusesOf, summaryOf, tap } from './vehicleCheck/testing/startCheck';

type App = Awaited<ReturnType<Awaited<ReturnType<typeof startBackendAndDevice>>['startApp']>>;
type Step = (app: App, mark: string) => Promise<unknown>;

/** Stored texts that the end of training mode does not change. All other stored data have to be as they were before. */
const realTexts = ['trainingMode', 'langCustomer', 'groupageTaskTimer'];
/** Tables that may differ: their rows are fetched again, deleted with the tours, or waiting to be sent. */
const otherTables =
  /^(pro|tra|job|uni|(task|rel|status)_.*|addr|add_info|processing|registration|md_driver|webservice_queue|online_task)$/;

/** Members that may differ: every run of the app has new ones, or training mode does not change them back. */
const otherMembers = [
  'languageModule.customerLanguage',
  'clock.currentDateTime',
  'openCheck.touchTime',
  'uploads.lastReportCheckTime',
  'deviceKey.webserviceJWK',
  'onlineTasks.retryTimer',
  'openWork.begun',
  'taskTimers.taskTimers',
  'taskTimers.realTaskTimers',
];

const CHECKPOINT = 'GROUPAGE_SERVICE_DELIVERY';

const note = <T extends LoadingUnit | MiscItem>(item: T, mark: string): T =>
  Object.assign(item, { currentStatus: mark, currentStatusValidTime: moment() });

/** Steps that are reported to the back-end. */
const reported: Record<string, Step> = {
  async check({ openModule }, mark) {
    const { vehicleCheck } = openModule('check', { settings: 'vehicleCheck' });
    vehicleCheck.listTypes = { truck: 'truck' };
    vehicleCheck.vehicleTypeList(['truck']);
    await vehicleCheck.getLastVehicleCheckFromDb();
    if (statusesOf(vehicleCheck).length === 0) tap(vehicleCheck, 'truck/tyres/airPressure/frontLeft');
    for (const status of statusesOf(vehicleCheck)) status.remark = mark;
    await vehicleCheck.saveData(true);
  },
  async stop({ model }, mark) {
    const stops = model.groupageCache._data.transaction();
    const { taskRefId } = stops.find(({ currentStatus }) => currentStatus.orderState < 1090)!;
    const work = await workAtStop(model, taskRefId);
    const addInfo = Object.assign(new AddInfo(), { refId: mark, signerName: mark });
    await work.report({ [taskRefId]: 'C50' }, 1100, addInfo);
    await work.end();
  },
  activity: ({ model }, mark) =>
    model.activities.report({ value: mark, timestamp: moment().toISOString() }, { asCurrent: true }),
  unit: ({ model }, mark) =>
    model
      .saveLoadingUnit(note(Object.assign(new LoadingUnit(), { equipmentId: mark }), mark))
      .then(() => model.sendUnsentLoadingUnits()),
  key: ({ model }, mark) =>
    model
      .saveMiscItem(note(Object.assign(new MiscItem(), { ident: mark }), mark))
      .then(() => model.sendUnsentMiscItems()),
  async message({ model }, mark) {
    const message = Object.assign(new Message(), { subject: mark, dateTime: moment() });
    message.sender.deviceId = '1';
    await model.createNewMessage(message);
  },
  driver: ({ model }, mark) => model.registration.setDriverId(mark),
};

/** Steps that only change data on the device. */
const kept: Record<string, Step> = {
  tourState: ({ model }, mark) => model.setTourState(mark.length),
  lastTourState: ({ model }, mark) => model.setLastTourState(mark.length),
  context: ({ model }, mark) => model.setTourContextNo(mark),
  pause: ({ model }, mark) => model.saveActiveDriverPause({ startTime: moment(), mark }),
  trailer: ({ model }, mark) => model.registration.setTrailer(mark, mark),
  mileage: ({ model }, mark) => model.geoModule.saveInitialPositionDistance(mark.length * 1000),
  photo: ({ model }, mark) =>
    model.repository.saveImagesToPool([Object.assign(new Image(), { id: mark, content: mark })]),
  timer: async ({ model }, mark) => model.startGroupageTaskTimer('timer', 3_600_000, false, mark),
  reading: async ({ model }) => {
    const { messages } = await model.getMessengerData();
    await model.markMessageAsRead(messages.at(-1)!);
  },
  deletedMessage: async ({ model }) => {
    const { messages } = await model.getMessengerData();
    await model.markMessageAsDeleted(messages[0]!);
  },
  text: ({ model }, mark) => model.savePersistantData('storedByLaterVersions', mark),
};

const dumpDatabase = async ({ repository }: Model) => {
  const read = async (query: string) => Array.from((await repository.queryDatabase(query)).rows);
  const tables = await read("SELECT name FROM sqlite_master WHERE type = 'table' ORDER BY name");
  const dump: Record<string, unknown> = { faults: await read('PRAGMA foreign_key_check') };
  for (const { name } of tables)
    if (!otherTables.test(String(name))) dump[String(name)] = await read(`SELECT * FROM ${name}`);
  dump.persistant_data = Object.fromEntries(
    (dump.persistant_data as { name: string; value: string }[])
      .filter(({ name }) => !realTexts.includes(name))
      .map(({ name, value }) => [name, value]),
  );
  return JSON.parse(JSON.stringify({ ...dump, registration: await repository.loadRegistration() }));
};

/** Returns the plain values in the parts of the model, and the data that other services keep for it. */
const dumpMemory = (model: Model) => {
  const isPlain = (value: unknown) =>
    typeof value !== 'object' ||
    !value ||
    Array.isArray(value) ||
    value.constructor === Object ||
    moment.isMoment(value);
  const { registration, geoModule, geoFenceMonitor, groupageCache } = model;
  const members = Container.getInjectionsOf(ModelParts)
    .filter(({ propName }) => !appServices.includes(propName))
    .flatMap(({ propName }) =>
      Object.entries(model[propName as keyof ModelParts]).map(([name, value]) => [
        `${propName}.${name}`,
        value,
      ]),
    )
    .filter(([name, value]) => isPlain(value) && !otherMembers.includes(name));
  const held = {
    ...Object.fromEntries(members),
    record: registration.getRegistration(),
    state: registration.getRegistrationState(),
    couple: registration.getCurrentCouple(),
    distances: [geoModule.getPositionDistance(), geoModule.getGpsTrackDistance()],
    visits: geoFenceMonitor._visits,
    done: Array.from(groupageCache._data.transaction())
      .filter(({ currentStatus }) => currentStatus.orderState >= 1090)
      .map(({ taskRefId }) => taskRefId),
  };
  // The registration is left out, because activities show the present one until the app is restarted.
  return JSON.parse(JSON.stringify(held, (name, value) => (name === 'registration' ? undefined : value)));
};

const DAYS = Number(process.env.DAYS ?? 4);

test.each(Array.from({ length: DAYS }, (_, seed) => seed))(
  'after training mode, the device is as before: random day %i',
  async (seed) => {
    const random = createRandom(seed);
    const settings = {
      activityHistory: { enable: true },
      core: {
        geo: { storeTrackDistance: true },
        groupage: { useOrderManagementInterface: seed % 2 === 1, allowUpdateStatusRule: { tra: '!!master' } },
      },
    };
    const { backend, startApp } = await startBackendAndDevice({ settings });
    let app = await startApp();
    let count = 0;
    const marks: string[] = [];
    const play = async (steps: Record<string, Step>, prefix: string) => {
      for (const name of Object.keys(steps).sort(() => random() - 0.5)) {
        const mark = `${prefix}${++count}`;
        await steps[name]!(app, mark);
        if (prefix === 'R' && name in reported) marks.push(mark);
      }
    };
    const half = (steps: Record<string, Step>) =>
      Object.fromEntries(Object.entries(steps).filter(() => random() < 0.5));
    const restart = async () => {
      app.run.survives(0, async () => undefined);
      app = await startApp();
    };
    /** Switches the training mode. The app may be killed meanwhile, at any call of the database. */
    const switchTraining = async (isOn: boolean) => {
      const change = async () => {
        app.model.setTrainingMode(isOn);
        await expect.poll(() => app.model.trainingState.state).toBe(isOn ? 'on' : 'off');
      };
      if (random() < 0.7) {
        await app.run.survives(Math.floor(random() * 16), change);
        await restart();
      }
      await change();
    };

    const items = { deviceId: '1', branch: '12', tourNo: '4711', driverNo: '7', vehicleNo: 'V1' };
    await app.model.registration.change({ items });
    await app.model.requestGroupageServerData();
    const tours = app.model.groupageCache.getData(['pro'], 'pro').process();
    await app.model.setOpenProcessing([app.model.registration.getComObj()], tours, [], [CHECKPOINT]);
    for (const subject of ['A', 'B']) backend.state.mailbox.write(subject, 'Text');
    await app.model.requestMessengerUpdate(false);
    await play(half({ ...reported, ...kept }), 'R');
    await app.model.triggerDataTransmission();
    const before = [await dumpDatabase(app.model), dumpMemory(app.model)];

    await switchTraining(true);
    await play({ ...reported, ...kept }, 'PRACTICE');
    if (random() < 0.5) await restart();
    await play(half({ ...reported, ...kept }), 'PRACTICE');
    await app.model.languageModule.setCustomerLang('pl');
    if (random() < 0.5) await app.model.deleteGroupageData();
    await switchTraining(false);
    await expect.poll(() => app.model.groupageCache._data.transaction().length).toBe(5);
    await app.model.triggerTransmission();
    expect([await dumpDatabase(app.model), dumpMemory(app.model)]).toEqual(before);

    await play(reported, 'R');
    await app.model.closeOpenProcessings(CHECKPOINT);
    await app.model.triggerDataTransmission();
    const received = JSON.stringify(backend.requests);
    expect(marks.filter((mark) => !received.includes(`"${mark}"`))).toEqual([]);
    expect(received).not.toContain('PRACTICE');
    expect(received, 'the back-end still held the work open').toMatch(/\/CloseProcessing"/);
  },
  300_000,
);

test('training mode waits for open real work, even after a restart, but not for ever', async () => {
  const { backend, startApp } = await startBackendAndDevice();
  let app = await startApp();
  const restart = async () => {
    app.run.survives(0, async () => undefined);
    app = await startApp();
    await app.model.toursToCome?.();
  };
  const isTraining = async () => {
    await app.model.trainingMode.settle();
    return app.model.isTrainingModeEnabled();
  };
  const endTraining = async () => {
    app.model.setTrainingMode(false);
    await expect.poll(() => app.model.trainingState.state).toBe('off');
    await expect.poll(() => app.model.groupageCache._data.transaction().length).toBe(5);
  };
  const listReceived = () =>
    backend.state.reports.statuses.splice(0).map(({ id, value }) => `${id} ${value}`);
  await app.model.registration.change({ items: { deviceId: '1', branch: '12', tourNo: '4711' } });
  await app.model.requestGroupageServerData();
  const stop = await workAtStop(app.model, 'T4711-1');
  await stop.report({ 'T4711-1-1': 'C50' });
  const { software } = app.openModule('admin');
  const routeTo = vi.spyOn(app.model.router, 'routeTo').mockReturnValue(null);
  software.toggleTrainingMode();
  await expect.poll(() => routeTo.mock.calls.map(([route]) => route)).toContain('resultView');
  expect(await isTraining()).toBe(false);
  await restart();
  expect(await isTraining()).toBe(false);
  await app.model.endProcessing(app.model.getResumableProcessings()[0]!.prcRef);
  await app.model.triggerDataTransmission();
  expect(listReceived()).toEqual(['T4711-1-1 C50']);
  expect(await isTraining()).toBe(true);

  await endTraining();
  const ended = await workAtStop(app.model, 'T4711-2');
  await ended.report({ 'T4711-2-1': 'C50' });
  // The app is killed before it has put the work into the queue.
  app.model.workTransmission.enqueue = () => new Promise(() => undefined);
  ended.end().catch(() => undefined);
  await expect.poll(() => ended.processing.isValid()).toBe(false);
  await app.model.savePersistantData('trainingMode', 'true');
  await restart();
  await expect.poll(isTraining).toBe(true);
  await expect.poll(listReceived).toEqual(['T4711-2-1 C50']);

  await endTraining();
  await (await workAtStop(app.model, 'T4711-3')).report({ 'T4711-3-1': 'C50' });
  await app.model.repository.queryDatabase("UPDATE status_job SET date_time = '2024-05-17T08:30:00.000Z'");
  await app.model.savePersistantData('trainingMode', 'true');
  await restart();
  expect(await isTraining()).toBe(true);

  // A check that was begun in training mode also ends in it. The next one is real, even if it begins at once.
  const { module: check } = app.openModule('vehicleCheck');
  app.model.setTrainingMode(false);
  await expect.poll(() => app.model.isTrainingModeWanted()).toBe(false);
  expect(await isTraining()).toBe(true);
  app.model.openCheck.end(check);
  const next = app.openModule('vehicleCheck');
  expect([next.module.getCurrentStep(), app.model.isTrainingModeEnabled()]).toEqual([null, true]);
  await expect.poll(() => next.module.getCurrentStep()).not.toBeNull();
  expect(app.model.trainingState.state).toBe('off');

  // A real check does not become practice while the driver takes a break.
  app.model.openCheck.isDriverAtWork = () => false;
  app.model.setTrainingMode(true);
  await expect.poll(() => app.model.isTrainingModeWanted()).toBe(true);
  expect(await isTraining()).toBe(false);
  app.model.openCheck.end(next.module);
  // The next check is in training mode, even if it begins at once.
  app.openModule('vehicleCheck');
  await expect.poll(isTraining).toBe(true);
});

test('after the end of the app, a real check can be continued, and a practised one is dropped', async () => {
  const { backend, startApp } = await startBackendAndDevice();
  let app = await startApp();
  const openCheck = async () => {
    const { module, vehicleCheck: check } = app.openModule('vehicleCheck');
    check.listTypes = { truck: 'truck' };
    check.vehicleTypeList(['truck']);
    await check.resumeUnfinished();
    return { module, check };
  };
  const breakOff = async (item: string) => {
    const { check } = await openCheck();
    tap(check, item);
    await expect.poll(() => app.model.loadPersistantData(UNFINISHED_CHECK)).toBeDefined();
  };
  /** The office changes the mode during a check, then the app is restarted. */
  const restartInMode = async (isOn: boolean) => {
    app.model.setTrainingMode(isOn);
    await expect.poll(() => app.model.isTrainingModeWanted()).toBe(isOn);
    app.run.survives(0, async () => undefined);
    app = await startApp();
    await app.model.trainingMode.settle();
  };
  await app.model.registration.change({ items: { deviceId: '1', vehicleNo: 'V1' } });

  await breakOff('truck/engine/oilLevelEngine');
  await restartInMode(true);
  expect(app.model.isTrainingModeEnabled()).toBe(false);
  const { module, check } = await openCheck();
  expect(summaryOf(check)).toEqual(['ENOLE ADDED']);
  await check.saveData(true);
  app.model.openCheck.end(module);
  await expect.poll(() => app.model.trainingState.state).toBe('on');
  await app.model.webserviceQueue.run();
  expect(JSON.stringify(backend.requests)).toContain('"ENOLE"');

  await breakOff('truck/engine/coolantLevel');
  await restartInMode(false);
  expect(app.model.isTrainingModeEnabled()).toBe(false);
  expect(summaryOf((await openCheck()).check)).toEqual([]);
});

test('a screen that is still open after training mode only shows and sends real data', async () => {
  const { backend, startApp } = await startBackendAndDevice();
  const { model, openModule } = await startApp();
  await model.registration.change({ items: { deviceId: '1', branch: '12' } });
  const { loadingUnit, miscItem } = openModule('units');
  const enter = async (status: string, ...ids: string[]) => {
    for (const id of ids) {
      await loadingUnit.saveTruckData(id, 'SWAP_BODY', null, null, { code: status });
      const key = miscItem.findByMiscItemByIdent(id) ?? Object.assign(new MiscItem(), { ident: id });
      miscItem.addMiscItem(key);
      await miscItem.saveData(status, key);
    }
  };
  const send = () => Promise.all([loadingUnit.sendUnsentLoadingUnits(), miscItem.sendUnsentMiscItems()]);
  const shown = () =>
    [loadingUnit.data().loadingUnits(), miscItem.data()].map((items) =>
      items.map(({ currentStatus }) => currentStatus).join(' '),
    );
  await enter('PARKED', 'A');
  await send();
  model.setTrainingMode(true);
  await expect.poll(() => model.trainingState.state).toBe('on');
  await enter('PRACTICE', 'A', 'B');
  model.setTrainingMode(false);
  await expect.poll(shown).toEqual(['PARKED', 'PARKED']);
  await enter('TAKEN', 'A');
  await send();
  await model.webserviceQueue.run();
  const received = JSON.stringify(backend.requests);
  expect(received).toContain('"TAKEN"');
  expect(received).not.toContain('PRACTICE');
});
