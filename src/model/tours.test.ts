// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import { taskLevels } from './data/taskLevel';
import type { Model } from './model';
import { startDay } from './testing/startDay';
import { workAtStop } from './testing/workAtStop';

test('a tour is there once, and the back-end knows it', async () => {
  const { model, hear, look, update } = await startDay();
  const { answers, statuses } = hear();
  expect([answers.length, new Set(answers).size, statuses]).toEqual([78, 78, []]);
  expect(answers.every((answer) => answer.endsWith(' MAD'))).toBe(true);
  expect(await look('T4711', 'T4711-1', 'T4711-5', 'T4711-1-1-1')).toEqual(['NEW', 'ACP', 'ACP', 'NEW']);
  await model.requestGroupageServerData();
  expect(await update()).toEqual([]);
  expect(taskLevels.map((level) => model.groupageCache._data[level]().length)).toEqual([1, 5, 12, 60]);
});

test('what the dispatcher changes reaches the driver, and stands in its place', async () => {
  const { model, dispatcher, hear, look, update } = await startDay();
  hear();
  dispatcher.change({ renew: 'T4711-4', addPickup: 'T4711', remove: 'T4711-5-1' });
  // What has not changed itself is the way up.
  expect((await update()).sort()).toEqual([
    ...['T4711 ADD', 'T4711-4@2 MUD', 'T4711-5 ADD', 'T4711-5-1 MDL', 'T4711-5-1-1 MDL'],
    ...['T4711-6 MAD', 'T4711-6-1 MAD', 'T4711-6-1-1 MAD'],
  ]);
  expect(hear().answers.sort()).toEqual([
    ...['T4711-4@2 MAD', 'T4711-5-1 MDL', 'T4711-5-1-1 MDL'],
    ...['T4711-6 MAD', 'T4711-6-1 MAD', 'T4711-6-1-1 MAD'],
  ]);
  expect(await look('T4711-4', 'T4711-4@2', 'T4711-4-1', 'T4711-5', 'T4711-5-1', 'T4711-6')).toEqual([
    'ACP deleted',
    'NEW',
    'ACP',
    'ACP',
    'ACP deleted',
    'NEW',
  ]);
  const jobsOf = (id: string) => model.getGroupageDataForTasks('tra', [id], ['tra', 'job']).job().getIds();
  expect(jobsOf('T4711-4@2')).toEqual(['T4711-4-1', 'T4711-4-2']);
  expect(await update()).toEqual([]);

  // Its last open consignment.
  dispatcher.change({ remove: 'T4711-5-2' });
  await update();
  const { answers, statuses } = hear();
  expect([answers.length, statuses]).toEqual([7, ['T4711-5 ATCL']]);
  expect(await look('T4711-5')).toEqual(['ACP deleted']);
});

test('goods stand only where the dispatcher has put them, and an emptied stop closes', async () => {
  const { model, dispatcher, hear, look, listBelow, update } = await startDay();
  const [tour] = dispatcher.tours;
  dispatcher.tours = [tour!, { ...tour!, id: 'T4712', stops: [] }];
  await update();
  dispatcher.change({ move: 'T4711-3-1 to T4711-4' });
  expect((await update()).sort()).toEqual(['T4711 ADD', 'T4711-3-1@2 MUD', 'T4711-4 ADD']);
  expect(await listBelow('T4711-3')).toEqual(['T4711-3-2']);
  expect(await listBelow('T4711-4')).toEqual(['T4711-3-1@2', 'T4711-4-1', 'T4711-4-2']);
  expect(await listBelow('T4711-3-1@2')).toHaveLength(10);

  dispatcher.change({ move: 'T4711-4-1-1 to T4711-4-2' });
  dispatcher.change({ move: 'T4711-5 to T4712' });
  await update();
  expect(await listBelow('T4711-4-1')).toEqual(['T4711-4-1-2', 'T4711-4-1-3', 'T4711-4-1-4']);
  expect(await listBelow('T4711-4-2')).toContain('T4711-4-1-1@2');
  expect(await listBelow('T4711')).toEqual(['T4711-1', 'T4711-2', 'T4711-3', 'T4711-4']);
  expect(await listBelow('T4712')).toEqual(['T4711-5@2']);
  expect(await listBelow('T4711-5@2')).toEqual(['T4711-5-1', 'T4711-5-2']);

  const stop = await workAtStop(model, 'T4711-3');
  await stop.report(Object.fromEntries(stop.set.job().map(({ taskRefId }) => [taskRefId, 'C50'])));
  await stop.end();
  await model.triggerDataTransmission();
  expect(hear().statuses).toEqual(['T4711-3-2 C50']);

  dispatcher.change({ move: 'T4711-3-2 to T4711-4' });
  dispatcher.change({ move: 'T4711-2-1 to T4711-1' });
  dispatcher.change({ move: 'T4711-2-2 to T4711-1' });
  dispatcher.change({ move: 'T4711-2-3 to T4711-1' });
  await update();
  expect(hear().statuses).toEqual(['T4711-2 ATCL']);
  expect(await look('T4711-2', 'T4711-3', 'T4711-3-2')).toEqual(['ACP deleted', 'ACP', 'C50']);
});

test('a consignment stays where it was when the driver has left its new stop', async () => {
  const { model, dispatcher, hear, look, listBelow, update } = await startDay();
  const stop = await workAtStop(model, 'T4711-1');
  await stop.report({ 'T4711-1': 'ABF' });
  await stop.end();
  hear();
  dispatcher.change({ move: 'T4711-3-1 to T4711-1' });
  await update();
  expect(hear().answers).toEqual(['T4711-3-1@2 MNA']);
  expect(await look('T4711-3-1', 'T4711-3-1@2')).toEqual(['ACP', 'NEW deleted']);
  expect(await listBelow('T4711-3')).toEqual(['T4711-3-1', 'T4711-3-2']);
  // What stays there is decided by its own progress.
  dispatcher.change({ renew: 'T4711-1-2' });
  await update();
  expect(hear().answers).toEqual(['T4711-1-2@2 MAD']);
  expect(await listBelow('T4711-1')).toEqual(['T4711-1-1', 'T4711-1-2@2', 'T4711-1-3']);
  // All that is planned comes again.
  await model.requestGroupageServerData();
  await model.triggerDataTransmission();
  expect(await look('T4711-3-1', 'T4711-3-1@2')).toEqual(['ACP', 'NEW deleted']);
});

test('what is new goes with that below which it comes, unless it has a place already', async () => {
  const replace = "item.taskRefId === 'T4711-6' && items.find(({ taskRefId }) => taskRefId === 'T4711-3')";
  const { model, dispatcher, addConsignment, look, listBelow, update } = await startDay({
    updateReplaceRule: { tra: replace },
  });
  addConsignment('T4711-3', 'T4711-3-9');
  dispatcher.change({ addPickup: 'T4711' });
  await update();
  expect(await look('T4711-3', 'T4711-3-9', 'T4711-3-9-1')).toEqual([
    'ACP deleted',
    'NEW deleted',
    'NEW deleted',
  ]);

  const stop = await workAtStop(model, 'T4711-4');
  await stop.report({ 'T4711-4-1': 'C50' });
  await stop.end();
  dispatcher.change({ renew: 'T4711-4-1-1' });
  dispatcher.change({ renew: 'T4711-4-1' });
  await update();
  expect(await look('T4711-4-1', 'T4711-4-1@2')).toEqual(['C50', 'NEW deleted']);
  expect(await listBelow('T4711-4-1')).toContain('T4711-4-1-1@2');
});

test('an update waits until the driver has ended his work on what it changes', async () => {
  const { model, dispatcher, hear, look, update, routes } = await startDay();
  hear();
  const stop = await workAtStop(model, 'T4711-3');
  await stop.report({ 'T4711-3-1': 'C50' });
  dispatcher.change({ renew: 'T4711-3-1', addPickup: 'T4711' });
  expect(await update()).toEqual([]);
  expect(routes()).toEqual(['resultView']);
  expect(await look('T4711-3-1', 'T4711-3-1@2', 'T4711-6')).toEqual(['C50', undefined, undefined]);
  expect(hear()).toEqual({ answers: [], statuses: [] });

  await stop.end();
  expect(routes()).toEqual(['resultView', 'tourTriggerUpdate']);
  await update();
  expect(await look('T4711-3-1', 'T4711-3-1@2', 'T4711-6')).toEqual(['C50', 'NEW deleted', 'NEW']);
  const { answers, statuses } = hear();
  expect(statuses).toEqual(['T4711-3-1 C50']);
  expect(answers).toContain('T4711-3-1@2 MNA');
});

const everyLevel = (rule: string) => ({ pro: rule, tra: rule, job: rule, uni: rule });

test.each([
  ['the driver loads his tour', 'a push comes', true],
  ['a push comes', 'the driver loads his tour', false],
])('while %s, the answer to which is late, %s: the later plan counts', async (_late, _quick, isLoadLate) => {
  const { model, dispatcher, hear, holdAnswer, listBelow, update } = await startDay();
  const load = () => model.requestGroupageServerData();
  dispatcher.change({ renew: 'T4711-4' });
  holdAnswer(async () => {
    dispatcher.change({ renew: 'T4711-4' });
    await (isLoadLate ? update : load)();
  });
  await (isLoadLate ? load : update)();
  await update();
  expect(await listBelow('T4711')).toContain('T4711-4@3');
  expect(hear().answers).toContain('T4711-4@3 MAD');
});

test.each([
  ['his whole tour', (model: Model) => model.deleteGroupageData()],
  [
    'the stops of a checkpoint',
    (model: Model) => model.deleteGroupageDataByCheckpoint('GROUPAGE_SERVICE_DELIVERY'),
  ],
])('no stop closes because the driver has deleted %s to load it again', async (_name, forget) => {
  const { model, dispatcher, hear, listBelow, update } = await startDay({ enablePausedProcessing: true });
  const stop = await workAtStop(model, 'T4711-3');
  await stop.report({ 'T4711-3-1': 'C50' });
  await model.pauseProcessing(stop.processing);
  model.unsubscribeForChanges(stop.set);
  await forget(model);
  dispatcher.change({ renew: 'T4711-1' });
  await update();
  expect(hear().statuses).toEqual([]);
  await model.requestGroupageServerData();
  await model.triggerDataTransmission();
  expect(await listBelow('T4711-1@2')).toEqual(['T4711-1-1', 'T4711-1-2', 'T4711-1-3']);
});

test('an update keeps to the rules of the settings', async () => {
  const rules = {
    silentUpdateRule: everyLevel("item.refId === 'RT4711-4'"),
    setDeleteStatusForUpdateWithCheckpoint: ['GROUPAGE_SERVICE_PICKUP'],
    updateReplaceRule: {
      job: "item.taskRefId === 'T4711-6-1' && items.find(({ taskRefId }) => taskRefId === 'T4711-3-1')",
    },
    updateReplaceStatus: 'GONE',
  };
  const { model, dispatcher, hear, look, update } = await startDay(rules);
  const stop = await workAtStop(model, 'T4711-4');
  await stop.report({ 'T4711-4': 'ANK' }, 1050);
  await stop.end();
  const other = await workAtStop(model, 'T4711-3');
  await other.report({ 'T4711-3-1': 'BEG' }, 1050);
  await other.end();
  await model.triggerDataTransmission();
  hear();

  // The driver has arrived there, and does not learn of the new plan.
  dispatcher.change({ renew: 'T4711-4' });
  expect(await update()).toEqual([]);
  expect(await look('T4711-4', 'T4711-4@2')).toEqual(['ANK deleted', 'ANK']);
  expect(hear().answers).toEqual(['T4711-4@2 MAD']);

  // What is picked up stays, and says that it is deleted.
  dispatcher.change({ remove: 'T4711-5-1' });
  expect((await update()).filter((change) => change.endsWith('MDL'))).toEqual([
    'T4711-5-1 MDL',
    'T4711-5-1-1 MDL',
  ]);
  expect(await look('T4711-5', 'T4711-5-1')).toEqual(['ACP', 'DLTD']);
  expect(hear().answers.sort()).toEqual(['T4711-5-1 MDL', 'T4711-5-1-1 MDL']);

  // One consignment comes in the place of another one.
  dispatcher.change({ addPickup: 'T4711' });
  await update();
  expect(await look('T4711-3-1', 'T4711-6-1')).toEqual(['GONE deleted', 'BEG']);
  expect(hear().statuses.sort()).toEqual(['T4711-3-1 GONE', 'T4711-6-1 BEG']);
});

test('what was done elsewhere is taken over, unless the device does not have it', async () => {
  const { model, dispatcher, hear, look, update } = await startDay();
  hear();
  dispatcher.report('T4711-1-1', 'C50');
  expect(await update()).toContain('T4711-1-1 MSYN');
  expect(await look('T4711-1-1')).toEqual(['C50']);
  await model.deleteGroupageData();
  dispatcher.report('T4711-1-2', 'C50');
  expect(await update()).toEqual([]);
  expect(await look('T4711-1-2')).toEqual(['NEW deleted']);
  expect(hear().answers).toEqual(['T4711-1-1 MSYN', 'T4711-1-2 MNSY']);
});

test('an answer with two active versions of one task is refused whole', async () => {
  const { model, dispatcher, hear, look, update } = await startDay();
  hear();
  const report = vi.spyOn(model.reporting, 'report');
  const [tour] = dispatcher.tours;
  const version = (id: string) => ({ ...tour!.stops[3]!, id, consignments: [] });
  dispatcher.tours = [{ ...tour!, stops: [...tour!.stops, version('T4711-4@2'), version('T4711-4@3')] }];
  expect(await update()).toEqual([]);
  expect(hear().answers).toEqual(['T4711-4@2 MNA', 'T4711-4@3 MNA']);
  expect(await look('T4711-4', 'T4711-4@2')).toEqual(['ACP', 'NEW deleted']);
  const duplicates = [['GT4711-4', ['T4711-4@2', 'T4711-4@3']]];
  expect(report.mock.calls.find(([, , , , text]) => text?.startsWith('Duplicate'))?.[5]).toEqual(duplicates);
  report.mockRestore();
});

test('what the database does not take is not told as taken', async () => {
  const { model, dispatcher, hear, look, update } = await startDay();
  hear();
  dispatcher.change({ renew: 'T4711-4' });
  const write = vi.spyOn(model.repository, 'updateServerData').mockRejectedValueOnce(new Error('full'));
  await expect(model.requestGroupageServerDataUpdate()).rejects.toThrow('full');
  expect(await look('T4711-4', 'T4711-4@2')).toEqual(['ACP', undefined]);
  expect(hear().answers).toEqual([]);
  expect(await update()).toContain('T4711-4@2 MUD');
  expect(write).toHaveBeenCalledTimes(2);
  write.mockRestore();
});

test('the last status arrives although the tours are deleted at once', async () => {
  const { model, hear } = await startDay();
  hear();
  const stop = await workAtStop(model, 'T4711-5');
  await stop.report({ 'T4711-5-1': 'C50' });
  await stop.end(false);
  await model.deleteGroupageData();
  await model.triggerDataTransmission();
  expect(hear().statuses).toEqual(['T4711-5-1 C50']);
  const { repository, groupageCache } = model;
  expect(await repository.hasTours()).toBe(false);
  expect([groupageCache._data.getItemCount(), await repository.loadNextWebserviceTasks(9)]).toEqual([0, []]);
});

test('what is asked for only in memory leaves no trace, and what a checkpoint has anew keeps what the driver did', async () => {
  const { model, hear, look } = await startDay();
  hear();
  for (const id of ['T4711-1', 'T4711-5']) {
    const stop = await workAtStop(model, id);
    await stop.report({ [id]: 'ANK' }, 1050);
    await stop.end();
  }
  const set = await model.requestDataByRefId(true, 'pro', 'RT4711', 'GROUPAGE_SERVICE_DELIVERY');
  expect(set.getItemCount()).toBe(68);
  expect(await look('T4711-1', 'T4711-2', 'T4711-5')).toEqual(['ANK', 'NEW', 'ANK']);
  expect(hear().statuses).toEqual(['T4711-1 ANK', 'T4711-5 ANK']);

  await model.deleteGroupageData();
  const found = await model.requestInventoryByRefIdLabel(false, '47110102003', true);
  expect(found.unit().getIds()).toEqual(['T4711-1-2-3']);
  expect(model.groupageCache._data.unit().length).toBe(1);
  expect(await model.repository.hasTours()).toBe(false);
});

test('done tours go, but not what stands on a screen or is still to be sent', async () => {
  const { model, backend } = await startDay();
  const work = async (id: string, value: string) => {
    const stop = await workAtStop(model, id);
    await stop.report({ [id]: value });
    return stop;
  };
  await (await work('T4711-1', 'C50')).end();
  await (await work('T4711-2', 'C50')).end();
  await work('T4711-3', 'C50');
  const shown = model.getGroupageDataForTasks('tra', ['T4711-2'], ['tra']);
  model.subscribeForChanges(shown);
  await model.checkDoneGroupageDataDeletion(true);
  expect(model.groupageCache._data.transaction().length).toBe(5);
  await model.checkDoneGroupageDataDeletion();
  const left = Array.from(model.groupageCache._data.transaction(), ({ taskRefId }) => taskRefId);
  expect(left.sort()).toEqual(['T4711-2', 'T4711-3', 'T4711-4', 'T4711-5']);
  model.unsubscribeForChanges(shown);
  await model.triggerDataTransmission();
  expect(backend.state.reports.statuses.map(({ id }) => id)).toEqual(['T4711-1', 'T4711-2']);
});

test('real tours come back after training mode as soon as the back-end gives them, and nothing practised is sent', async () => {
  const { model, backend, hear, look } = await startDay();
  hear();
  model.setTrainingMode(true);
  await expect.poll(() => model.isTrainingModeEnabled()).toBe(true);
  const stop = await workAtStop(model, 'T4711-1');
  await stop.report({ 'T4711-1-1': 'C50' });
  await stop.end();
  backend.prepare('GetGroupageServiceForDevice', { httpStatus: 503 });
  model.setTrainingMode(false);
  await expect.poll(() => model.groupageCache._data.getItemCount()).toBe(0);
  await expect.poll(() => backend.requests.at(-1)?.operation).toContain('GetGroupageServiceForDevice');
  // A push that comes first does not take the place of the whole tour.
  await model.requestGroupageServerDataUpdate();
  await model.onlineTasks.run();
  expect(await look('T4711-1-1', 'T4711-5-1')).toEqual(['ACP', 'ACP']);
  await model.triggerDataTransmission();
  expect(hear().statuses).toEqual([]);
});

test('training mode that is switched on and off in haste ends as it is left', async () => {
  const { model } = await startDay();
  await model.setTourState(3);
  for (const isLast of [false, true]) {
    for (const isOn of [true, false, true, !isLast]) {
      model.setTrainingMode(isOn);
      await new Promise((resolve) => setTimeout(resolve, 5 * Math.random()));
      if (model.isTrainingModeEnabled()) await model.setTourState(5);
    }
    await expect.poll(() => model.isTrainingModeEnabled()).toBe(!isLast);
    await expect.poll(() => model.practice.state).toBe(isLast ? 'off' : 'on');
  }
  await expect.poll(() => model.groupageCache._data.transaction().length).toBe(5);
  expect([model.getTourState(), await model.repository.loadTourState()]).toEqual([3, 3]);
});

test('practice ends at once also while the back-end has not answered to the end of the one before', async () => {
  const { model } = await startDay();
  let answer = () => undefined as unknown;
  const asked = vi
    .spyOn(model.registration, 'requestCurrentRegistration')
    .mockReturnValueOnce(new Promise<void>((resolve) => (answer = resolve)));
  for (const isOn of [true, false, true, false]) {
    model.setTrainingMode(isOn);
    await expect.poll(() => model.practice.state).toBe(isOn ? 'on' : 'off');
    if (!isOn) await expect.poll(() => asked.mock.calls.length).toBe(1);
  }
  answer();
  await expect.poll(() => model.groupageCache._data.transaction().length).toBe(5);
});

test('nothing that the driver enters after training mode is lost to an answer that is still to come', async () => {
  const { model, hear } = await startDay();
  hear();
  let answer = (_update: unknown) => undefined as unknown;
  const asked = vi.spyOn(model.webService, 'getGroupageData');
  const sample = await model.webService.getGroupageData(true, '1');
  asked.mockReturnValueOnce(new Promise((resolve) => (answer = resolve as typeof answer)));
  model.setTrainingMode(true);
  await expect.poll(() => model.practice.state).toBe('on');
  const updating = model.requestGroupageServerDataUpdate();
  await expect.poll(() => asked.mock.calls.length).toBe(2);
  model.setTrainingMode(false);
  await expect.poll(() => model.practice.state).toBe('off');
  await expect.poll(() => model.groupageCache._data.transaction().length).toBe(5);
  const stop = await workAtStop(model, 'T4711-1');
  await stop.report({ 'T4711-1-1': 'C50' });
  answer(sample);
  expect((await updating).getItemCount()).toBe(0);
  await stop.end();
  await model.triggerDataTransmission();
  expect(hear().statuses).toEqual(['T4711-1-1 C50']);
  asked.mockRestore();
});

test('the order that the driver gives to his stops stays, and reaches the back-end when it is to know', async () => {
  const { model, hear, look } = await startDay();
  hear();
  const stops = () => model.getGroupageDataForTasks('tra', [], ['tra']);
  const numbers = (set = stops()) => set.tra().map(({ positionNo }) => positionNo);
  const set = stops();
  for (const [index, stop] of set.tra().entries()) stop.positionNo = 5 - index;
  await model.saveTraPositionNo(set);
  expect(hear().statuses).toEqual([]);
  for (const stop of set.tra()) stop.positionNo = 0;
  model.restoreTraPositionNo(set);
  expect(numbers(set)).toEqual([5, 4, 3, 2, 1]);

  set.tra()[0]!.positionNo = 6;
  set.tra()[0]!.sorted(true);
  await model.updateTransactionSorted([set.tra()[0]!]);
  await model.saveTraPositionNo(set, true);
  await model.triggerDataTransmission();
  expect(hear().statuses).toEqual([1, 2, 3, 4, 5].map((stop) => `T4711-${stop} CHO`));
  expect(await look('T4711-1')).toEqual(['ACP']);
  await model.fillGroupageCache();
  expect(numbers()).toEqual([6, 4, 3, 2, 1]);
  expect(
    stops()
      .tra()
      .map(({ sorted }) => !!sorted()),
  ).toEqual([true, false, false, false, false]);
});

test('a driver who practises has a tour, messages and changes of the day, and nothing of it stays', async () => {
  const { backend, model, hear, update } = await startDay();
  hear();
  await model.mdSettings.checkForUpdate();
  // The new configuration names no back-end.
  model.webService.client.setBackendUrl(`${backend.url}/DataServices/`);
  model.setTrainingMode(true);
  await expect.poll(() => model.isTrainingModeEnabled()).toBe(true);
  await model.requestGroupageServerData();
  expect(await update()).toContain('T4711-6 MAD');
  expect(await update()).toEqual([]);
  const stop = await workAtStop(model, 'T4711-6');
  await stop.report({ 'T4711-6-1': 'C50' });
  await stop.end();
  expect((await model.requestMessengerUpdate(false)).messages).toHaveLength(1);
  await model.triggerDataTransmission();

  model.setTrainingMode(false);
  await expect.poll(() => model.practice.state).toBe('off');
  await expect.poll(() => model.groupageCache._data.transaction().length).toBe(5);
  await expect
    .poll(async () => (await model.getMessengerData()).messages.map(({ subject }) => subject))
    .toEqual(['Tor 3']);
  expect(hear().statuses).toEqual([]);
});
