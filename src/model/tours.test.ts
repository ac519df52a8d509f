// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import { taskLevels } from './data/taskLevel';
import type { Model } from './model';
import { startDay } from './testing/startDay';
import { workAtStop } from './testing/workAtStop';

test('each task of a tour is confirmed once, and loading the tour again changes nothing', async () => {
  const { model, takeReports, readStatuses, update } = await startDay();
  const { answers, statuses } = takeReports();
  // One tour, 5 stops, 12 consignments and 60 units make 78 tasks. The set has the same size as
  // the list, so no task is answered twice.
  expect([answers.length, new Set(answers).size, statuses]).toEqual([78, 78, []]);
  expect(answers.every((answer) => answer.endsWith(' MAD'))).toBe(true);
  expect(await readStatuses('T4711', 'T4711-1', 'T4711-5', 'T4711-1-1-1')).toEqual([
    'NEW',
    'ACP',
    'ACP',
    'NEW',
  ]);
  // Asks for the whole plan a second time. The counts below would grow if known tasks were added
  // again instead of being matched by their ids.
  await model.requestGroupageServerData();
  expect(await update()).toEqual([]);
  expect(taskLevels.map((level) => model.groupageCache._data[level]().length)).toEqual([1, 5, 12, 60]);
});

test('the driver gets the changes of the dispatcher, each at its place in the tour', async () => {
  const { model, dispatcher, takeReports, readStatuses, update } = await startDay();
  // Drops the answers to the first load, so that the next call returns only what the changes below
  // cause.
  takeReports();
  dispatcher.change({ renew: 'T4711-4', addPickup: 'T4711', remove: 'T4711-5-1' });
  // Tasks with "ADD" have not changed. They are the parents of changed ones.
  expect((await update()).sort()).toEqual([
    ...['T4711 ADD', 'T4711-4@2 MUD', 'T4711-5 ADD', 'T4711-5-1 MDL', 'T4711-5-1-1 MDL'],
    ...['T4711-6 MAD', 'T4711-6-1 MAD', 'T4711-6-1-1 MAD'],
  ]);
  // The two parents with "ADD" are missing here, because only real changes are confirmed. The new
  // version of the stop was shown as MUD, but it is answered with MAD like any other added task.
  expect(takeReports().answers.sort()).toEqual([
    ...['T4711-4@2 MAD', 'T4711-5-1 MDL', 'T4711-5-1-1 MDL'],
    ...['T4711-6 MAD', 'T4711-6-1 MAD', 'T4711-6-1-1 MAD'],
  ]);
  // The old version of the stop is deleted, while its consignment keeps its id and ACP, because it
  // moves below the new version.
  expect(await readStatuses('T4711-4', 'T4711-4@2', 'T4711-4-1', 'T4711-5', 'T4711-5-1', 'T4711-6')).toEqual([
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

  // The last open consignment of the stop.
  dispatcher.change({ remove: 'T4711-5-2' });
  await update();
  // T4711-5-1 was removed before, so the stop is empty now. The app closes it on its own and
  // reports ATCL, in addition to the answers for the removed consignment and its units.
  const { answers, statuses } = takeReports();
  expect([answers.length, statuses]).toEqual([7, ['T4711-5 ATCL']]);
  expect(await readStatuses('T4711-5')).toEqual(['ACP deleted']);
});

test('moved goods are only at their new place, and a stop without goods is closed', async () => {
  const { model, dispatcher, takeReports, readStatuses, listBelow, update } = await startDay();
  const [tour] = dispatcher.tours;
  // The second tour starts without stops. It is the target for the move of a whole stop further
  // down.
  dispatcher.tours = [tour!, { ...tour!, id: 'T4712', stops: [] }];
  await update();
  dispatcher.change({ move: 'T4711-3-1 to T4711-4' });
  expect((await update()).sort()).toEqual(['T4711 ADD', 'T4711-3-1@2 MUD', 'T4711-4 ADD']);
  expect(await listBelow('T4711-3')).toEqual(['T4711-3-2']);
  expect(await listBelow('T4711-4')).toEqual(['T4711-3-1@2', 'T4711-4-1', 'T4711-4-2']);
  // The dispatcher has moved just the consignment, but its units must follow to the new version.
  expect(await listBelow('T4711-3-1@2')).toHaveLength(10);

  dispatcher.change({ move: 'T4711-4-1-1 to T4711-4-2' });
  dispatcher.change({ move: 'T4711-5 to T4712' });
  await update();
  // A unit that has moved must vanish from its old consignment, or the driver would see it twice.
  expect(await listBelow('T4711-4-1')).toEqual(['T4711-4-1-2', 'T4711-4-1-3', 'T4711-4-1-4']);
  expect(await listBelow('T4711-4-2')).toContain('T4711-4-1-1@2');
  expect(await listBelow('T4711')).toEqual(['T4711-1', 'T4711-2', 'T4711-3', 'T4711-4']);
  expect(await listBelow('T4712')).toEqual(['T4711-5@2']);
  // Only the stop has got a new version. Its consignments keep their ids and are attached to that
  // version.
  expect(await listBelow('T4711-5@2')).toEqual(['T4711-5-1', 'T4711-5-2']);

  const stop = await workAtStop(model, 'T4711-3');
  // Reports C50 for what is left at the stop. T4711-3-1 has moved away, so a single status is
  // expected below.
  await stop.report(Object.fromEntries(stop.set.job().map(({ taskRefId }) => [taskRefId, 'C50'])));
  await stop.end();
  await model.triggerDataTransmission();
  expect(takeReports().statuses).toEqual(['T4711-3-2 C50']);

  // This consignment is already reported with C50, so the move is not applied and stop 3 stays
  // open. Stop 2, in contrast, loses its goods through the next three moves, and the one update
  // that follows closes it.
  dispatcher.change({ move: 'T4711-3-2 to T4711-4' });
  dispatcher.change({ move: 'T4711-2-1 to T4711-1' });
  dispatcher.change({ move: 'T4711-2-2 to T4711-1' });
  dispatcher.change({ move: 'T4711-2-3 to T4711-1' });
  await update();
  expect(takeReports().statuses).toEqual(['T4711-2 ATCL']);
  expect(await readStatuses('T4711-2', 'T4711-3', 'T4711-3-2')).toEqual(['ACP deleted', 'ACP', 'C50']);
});

test('a consignment is not moved to a stop that the driver has already left', async () => {
  const { model, dispatcher, takeReports, readStatuses, listBelow, update } = await startDay();
  const stop = await workAtStop(model, 'T4711-1');
  await stop.report({ 'T4711-1': 'ABF' });
  await stop.end();
  takeReports();
  dispatcher.change({ move: 'T4711-3-1 to T4711-1' });
  await update();
  // MNA refuses the moved version, whereas MAD would accept it.
  expect(takeReports().answers).toEqual(['T4711-3-1@2 MNA']);
  // The refused version is stored as deleted and the older one stays active, so the consignment
  // remains at stop 3.
  expect(await readStatuses('T4711-3-1', 'T4711-3-1@2')).toEqual(['ACP', 'NEW deleted']);
  expect(await listBelow('T4711-3')).toEqual(['T4711-3-1', 'T4711-3-2']);
  // A consignment that stays at this stop may still change, because only its own progress counts.
  dispatcher.change({ renew: 'T4711-1-2' });
  await update();
  expect(takeReports().answers).toEqual(['T4711-1-2@2 MAD']);
  expect(await listBelow('T4711-1')).toEqual(['T4711-1-1', 'T4711-1-2@2', 'T4711-1-3']);
  // Loads the whole plan again.
  await model.requestGroupageServerData();
  await model.triggerDataTransmission();
  // The same decision has to come out when the whole plan is loaded, or the refused move would
  // slip in through the other request.
  expect(await readStatuses('T4711-3-1', 'T4711-3-1@2')).toEqual(['ACP', 'NEW deleted']);
});

test('a new task is deleted with its parent, unless an older version of the parent stays', async () => {
  // The rule is an expression in a string. For the new stop T4711-6 it finds T4711-3, which is the
  // stop to be replaced.
  const replace = "item.taskRefId === 'T4711-6' && items.find(({ taskRefId }) => taskRefId === 'T4711-3')";
  const { model, dispatcher, addConsignment, readStatuses, listBelow, update } = await startDay({
    updateReplaceRule: { tra: replace },
  });
  // Puts a new consignment below the very stop that the added pickup replaces in the same update.
  // The consignment and its unit are therefore stored as deleted at once.
  addConsignment('T4711-3', 'T4711-3-9');
  dispatcher.change({ addPickup: 'T4711' });
  await update();
  expect(await readStatuses('T4711-3', 'T4711-3-9', 'T4711-3-9-1')).toEqual([
    'ACP deleted',
    'NEW deleted',
    'NEW deleted',
  ]);

  const stop = await workAtStop(model, 'T4711-4');
  // With C50 reported, the new version of this consignment will be refused.
  await stop.report({ 'T4711-4-1': 'C50' });
  await stop.end();
  dispatcher.change({ renew: 'T4711-4-1-1' });
  dispatcher.change({ renew: 'T4711-4-1' });
  await update();
  expect(await readStatuses('T4711-4-1', 'T4711-4-1@2')).toEqual(['C50', 'NEW deleted']);
  // The parent version that came with the new unit was refused, but the older parent is still
  // there. The unit is therefore kept and attached to that one.
  expect(await listBelow('T4711-4-1')).toContain('T4711-4-1-1@2');
});

test('an update waits until the driver has finished the work on the tasks that it changes', async () => {
  const { model, dispatcher, takeReports, readStatuses, update, routes } = await startDay();
  takeReports();
  const stop = await workAtStop(model, 'T4711-3');
  await stop.report({ 'T4711-3-1': 'C50' });
  dispatcher.change({ renew: 'T4711-3-1', addPickup: 'T4711' });
  // The work at stop 3 has not ended yet, so the update is held back and reports no changes.
  expect(await update()).toEqual([]);
  expect(routes()).toEqual(['resultView']);
  // Undefined means that the task is not stored at all, unlike a refused one, which is stored as
  // deleted. T4711-6 has nothing to do with the open work, but it waits too, because the update is
  // applied as a whole.
  expect(await readStatuses('T4711-3-1', 'T4711-3-1@2', 'T4711-6')).toEqual(['C50', undefined, undefined]);
  // Nothing is confirmed either as long as the update waits.
  expect(takeReports()).toEqual({ answers: [], statuses: [] });

  await stop.end();
  // The end of the work leads to the route that starts the waiting update.
  expect(routes()).toEqual(['resultView', 'tourTriggerUpdate']);
  await update();
  // C50 now blocks the new version of the consignment, while the new stop from the same update is
  // accepted.
  expect(await readStatuses('T4711-3-1', 'T4711-3-1@2', 'T4711-6')).toEqual(['C50', 'NEW deleted', 'NEW']);
  const { answers, statuses } = takeReports();
  expect(statuses).toEqual(['T4711-3-1 C50']);
  expect(answers).toContain('T4711-3-1@2 MNA');
});

/**
 * Gives the same rule to each of the four task levels.
 */
const everyLevel = (rule: string) => ({ pro: rule, tra: rule, job: rule, uni: rule });

test.each([
  ['loading the tour', 'a push', true],
  ['a push', 'loading the tour', false],
])('the newest plan counts, even if %s is answered later than %s', async (_late, _quick, isLoadLate) => {
  const { model, dispatcher, takeReports, holdAnswer, listBelow, update } = await startDay();
  const load = () => model.requestGroupageServerData();
  dispatcher.change({ renew: 'T4711-4' });
  holdAnswer(async () => {
    dispatcher.change({ renew: 'T4711-4' });
    await (isLoadLate ? update : load)();
  });
  await (isLoadLate ? load : update)();
  await update();
  // If the late answer won, the tour would fall back to T4711-4@2.
  expect(await listBelow('T4711')).toContain('T4711-4@3');
  expect(takeReports().answers).toContain('T4711-4@3 MAD');
});

test.each([
  ['the whole tour', (model: Model) => model.deleteGroupageData()],
  [
    'the stops of a checkpoint',
    (model: Model) => model.deleteGroupageDataByCheckpoint('GROUPAGE_SERVICE_DELIVERY'),
  ],
])('no stop is closed when the driver deletes %s to load it again', async (_name, forget) => {
  const { model, dispatcher, takeReports, listBelow, update } = await startDay({
    enablePausedProcessing: true,
  });
  const stop = await workAtStop(model, 'T4711-3');
  await stop.report({ 'T4711-3-1': 'C50' });
  // Pauses the work instead of ending it, so the stop is still unfinished when the tasks are
  // deleted.
  await model.pauseProcessing(stop.processing);
  model.unsubscribeForChanges(stop.set);
  await forget(model);
  dispatcher.change({ renew: 'T4711-1' });
  await update();
  // After the deletion, stops can come back without their consignments. They must not be taken for
  // empty stops, which would be reported with ATCL.
  expect(takeReports().statuses).toEqual([]);
  await model.requestGroupageServerData();
  await model.triggerDataTransmission();
  // The full load brings the consignments back, and they are found below the new version of the
  // stop.
  expect(await listBelow('T4711-1@2')).toEqual(['T4711-1-1', 'T4711-1-2', 'T4711-1-3']);
});

test('an update applies the rules of the settings for silent changes, deletions and replacements', async () => {
  const rules = {
    silentUpdateRule: everyLevel("item.refId === 'RT4711-4'"),
    setDeleteStatusForUpdateWithCheckpoint: ['GROUPAGE_SERVICE_PICKUP'],
    updateReplaceRule: {
      job: "item.taskRefId === 'T4711-6-1' && items.find(({ taskRefId }) => taskRefId === 'T4711-3-1')",
    },
    updateReplaceStatus: 'GONE',
  };
  const { model, dispatcher, takeReports, readStatuses, update } = await startDay(rules);
  const stop = await workAtStop(model, 'T4711-4');
  await stop.report({ 'T4711-4': 'ANK' }, 1050);
  await stop.end();
  const other = await workAtStop(model, 'T4711-3');
  // Gives T4711-3-1 a status of its own, which the consignment that replaces it has to take over
  // at the end of this test.
  await other.report({ 'T4711-3-1': 'BEG' }, 1050);
  await other.end();
  await model.triggerDataTransmission();
  takeReports();

  // The driver has arrived at this stop. By `silentUpdateRule`, the new plan is applied without a notice.
  dispatcher.change({ renew: 'T4711-4' });
  // The update is applied although the list of changes is empty, because that list holds only what
  // the driver is told.
  expect(await update()).toEqual([]);
  // The new version inherits ANK, so the arrival does not have to be reported again.
  expect(await readStatuses('T4711-4', 'T4711-4@2')).toEqual(['ANK deleted', 'ANK']);
  expect(takeReports().answers).toEqual(['T4711-4@2 MAD']);

  // Deleted consignments of a pickup stay in the tour, with a status that says so.
  dispatcher.change({ remove: 'T4711-5-1' });
  expect((await update()).filter((change) => change.endsWith('MDL'))).toEqual([
    'T4711-5-1 MDL',
    'T4711-5-1-1 MDL',
  ]);
  // Without the setting for pickups, the consignment would be 'ACP deleted'. Here it gets DLTD and
  // is not marked as deleted, and for that reason the stop is not closed.
  expect(await readStatuses('T4711-5', 'T4711-5-1')).toEqual(['ACP', 'DLTD']);
  expect(takeReports().answers.sort()).toEqual(['T4711-5-1 MDL', 'T4711-5-1-1 MDL']);

  // A new consignment replaces another one.
  dispatcher.change({ addPickup: 'T4711' });
  await update();
  // The replaced consignment gets the status from `updateReplaceStatus` and is deleted, and the
  // new one continues with BEG.
  expect(await readStatuses('T4711-3-1', 'T4711-6-1')).toEqual(['GONE deleted', 'BEG']);
  // Both sides of the replacement are reported, so the back-end learns about the end of the old
  // task and the progress of the new one.
  expect(takeReports().statuses.sort()).toEqual(['T4711-3-1 GONE', 'T4711-6-1 BEG']);
});

test('statuses from other devices are applied, unless the task is not on this device', async () => {
  const { model, dispatcher, takeReports, readStatuses, update } = await startDay();
  takeReports();
  dispatcher.report('T4711-1-1', 'C50');
  expect(await update()).toContain('T4711-1-1 MSYN');
  expect(await readStatuses('T4711-1-1')).toEqual(['C50']);
  await model.deleteGroupageData();
  dispatcher.report('T4711-1-2', 'C50');
  // The status belongs to a task that is deleted here. `isAllowed` refuses a synchronisation
  // without an added task in this case, so there is nothing to show.
  expect(await update()).toEqual([]);
  expect(await readStatuses('T4711-1-2')).toEqual(['NEW deleted']);
  // The first status is answered with MSYN, the refused one with MNSY.
  expect(takeReports().answers).toEqual(['T4711-1-1 MSYN', 'T4711-1-2 MNSY']);
});

test('an answer with two active versions of one task is refused completely', async () => {
  const { model, dispatcher, takeReports, readStatuses, update } = await startDay();
  takeReports();
  const report = vi.spyOn(model.reporting, 'report');
  const [tour] = dispatcher.tours;
  // Copies the fourth stop under another id. The copy stays in the same group, so two of them
  // claim to be the active version of one task.
  const version = (id: string) => ({ ...tour!.stops[3]!, id, consignments: [] });
  dispatcher.tours = [{ ...tour!, stops: [...tour!.stops, version('T4711-4@2'), version('T4711-4@3')] }];
  expect(await update()).toEqual([]);
  expect(takeReports().answers).toEqual(['T4711-4@2 MNA', 'T4711-4@3 MNA']);
  // Refusing both copies leaves the stored version active, and the driver keeps a usable stop.
  expect(await readStatuses('T4711-4', 'T4711-4@2')).toEqual(['ACP', 'NEW deleted']);
  // This is the form that `findDuplicates` returns, a group with the ids of its new versions.
  // T4711-4 itself is not in the list, since the answer does not add it.
  const duplicates = [['GT4711-4', ['T4711-4@2', 'T4711-4@3']]];
  // Picks the report by its text, the fifth argument, and compares the sixth, which holds the
  // duplicates.
  expect(report.mock.calls.find(([, , , , text]) => text?.startsWith('Duplicate'))?.[5]).toEqual(duplicates);
  report.mockRestore();
});

test('an update that cannot be stored is not confirmed to the back-end', async () => {
  const { model, dispatcher, takeReports, readStatuses, update } = await startDay();
  takeReports();
  dispatcher.change({ renew: 'T4711-4' });
  // Only the first write fails. Later calls reach the real method again.
  const write = vi.spyOn(model.repository, 'updateServerData').mockRejectedValueOnce(new Error('full'));
  await expect(model.requestGroupageServerDataUpdate()).rejects.toThrow('full');
  // The new version must not stay in the app after the failed write.
  expect(await readStatuses('T4711-4', 'T4711-4@2')).toEqual(['ACP', undefined]);
  expect(takeReports().answers).toEqual([]);
  // As the change was not confirmed, the back-end sends it again, and this time it is stored.
  expect(await update()).toContain('T4711-4@2 MUD');
  expect(write).toHaveBeenCalledTimes(2);
  write.mockRestore();
});

test('the last status is sent although the tours are deleted right after it', async () => {
  const { model, takeReports } = await startDay();
  takeReports();
  const stop = await workAtStop(model, 'T4711-5');
  await stop.report({ 'T4711-5-1': 'C50' });
  await stop.end(false);
  // The status has not been transmitted yet, so it must outlive the task to which it belongs.
  await model.deleteGroupageData();
  await model.triggerDataTransmission();
  expect(takeReports().statuses).toEqual(['T4711-5-1 C50']);
  const { repository, groupageCache } = model;
  expect(await repository.hasTours()).toBe(false);
  // After the transmission, neither memory nor the queue for the web service holds anything.
  expect([groupageCache._data.getItemCount(), await repository.loadNextWebserviceTasks(9)]).toEqual([0, []]);
});

test('a checkpoint that is loaded again keeps the work of the driver, and tasks for memory only are not stored', async () => {
  const { model, takeReports, readStatuses } = await startDay();
  takeReports();
  for (const id of ['T4711-1', 'T4711-5']) {
    const stop = await workAtStop(model, id);
    await stop.report({ [id]: 'ANK' }, 1050);
    await stop.end();
  }
  const set = await model.requestDataByRefId(true, 'pro', 'RT4711', 'GROUPAGE_SERVICE_DELIVERY');
  // The pickup T4711-5 is not part of this checkpoint. Of the 78 tasks, it takes away the stop, 2
  // consignments and 7 units, which leaves 68.
  expect(set.getItemCount()).toBe(68);
  // Both stops with work keep ANK, the loaded T4711-1 as well as T4711-5, which was not requested.
  expect(await readStatuses('T4711-1', 'T4711-2', 'T4711-5')).toEqual(['ANK', 'NEW', 'ANK']);
  expect(takeReports().statuses).toEqual(['T4711-1 ANK', 'T4711-5 ANK']);

  await model.deleteGroupageData();
  const found = await model.requestInventoryByRefIdLabel(false, '47110102003', true);
  expect(found.unit().getIds()).toEqual(['T4711-1-2-3']);
  // The unit that was found is in memory, while the check below shows that the database still has
  // no tours.
  expect(model.groupageCache._data.unit().length).toBe(1);
  expect(await model.repository.hasTours()).toBe(false);
});

test('finished tours are deleted, except for tasks that are open on a screen or still to be sent', async () => {
  const { model, backend } = await startDay();
  const work = async (id: string, value: string) => {
    const stop = await workAtStop(model, id);
    await stop.report({ [id]: value });
    return stop;
  };
  await (await work('T4711-1', 'C50')).end();
  await (await work('T4711-2', 'C50')).end();
  // This work is not ended, so stop 3 has to survive although its status is C50.
  await work('T4711-3', 'C50');
  // The subscribed set stands for a screen that shows stop 2.
  const shown = model.getGroupageDataForTasks('tra', ['T4711-2'], ['tra']);
  model.subscribeForChanges(shown);
  await model.checkDoneGroupageDataDeletion(true);
  expect(model.groupageCache._data.transaction().length).toBe(5);
  await model.checkDoneGroupageDataDeletion();
  const left = Array.from(model.groupageCache._data.transaction(), ({ taskRefId }) => taskRefId);
  // Only T4711-1 is gone. Stop 2 is open in `shown`, and the driver is still working at stop 3.
  expect(left.sort()).toEqual(['T4711-2', 'T4711-3', 'T4711-4', 'T4711-5']);
  model.unsubscribeForChanges(shown);
  await model.triggerDataTransmission();
  // The status of T4711-1 is sent although the task was deleted before. Stop 3 is missing because
  // its work has not ended.
  expect(backend.state.reports.statuses.map(({ id }) => id)).toEqual(['T4711-1', 'T4711-2']);
});

test('real tours come back after training mode as soon as the back-end sends them, and no practised work is sent', async () => {
  const { model, backend, takeReports, readStatuses } = await startDay();
  takeReports();
  model.setTrainingMode(true);
  // The switch runs in the background, so the test polls until it has taken effect.
  await expect.poll(() => model.isTrainingModeEnabled()).toBe(true);
  const stop = await workAtStop(model, 'T4711-1');
  await stop.report({ 'T4711-1-1': 'C50' });
  await stop.end();
  // Lets the first request for the real tours fail after practice, so that the device is left
  // without tours.
  backend.prepare('GetGroupageServiceForDevice', { httpStatus: 503 });
  model.setTrainingMode(false);
  await expect.poll(() => model.groupageCache._data.getItemCount()).toBe(0);
  // Waits until the failing request has been made. Otherwise the next request could use up the
  // prepared error.
  await expect.poll(() => backend.requests.at(-1)?.operation).toContain('GetGroupageServiceForDevice');
  // If a push arrives before the whole tour was fetched again, the app still fetches the whole tour.
  await model.requestGroupageServerDataUpdate();
  await model.onlineTasks.run();
  // T4711-1-1 has ACP instead of the C50 from practice, and T4711-5-1 shows that the whole tour is
  // back.
  expect(await readStatuses('T4711-1-1', 'T4711-5-1')).toEqual(['ACP', 'ACP']);
  await model.triggerDataTransmission();
  expect(takeReports().statuses).toEqual([]);
});

test('training mode that is switched on and off quickly ends in the state that was chosen last', async () => {
  const { model } = await startDay();
  await model.setTourState(3);
  for (const isLast of [false, true]) {
    // The last switch is `!isLast`, so the first round ends with training mode on and the second
    // with it off.
    for (const isOn of [true, false, true, !isLast]) {
      model.setTrainingMode(isOn);
      // Random pauses of less than 5 ms let the next switch hit the previous one at different
      // stages.
      await new Promise((resolve) => setTimeout(resolve, 5 * Math.random()));
      // Sets another state during practice. If it leaked into the real tour, the last check would
      // find 5 instead of 3.
      if (model.isTrainingModeEnabled()) await model.setTourState(5);
    }
    await expect.poll(() => model.isTrainingModeEnabled()).toBe(!isLast);
    await expect.poll(() => model.trainingState.state).toBe(isLast ? 'off' : 'on');
  }
  await expect.poll(() => model.groupageCache._data.transaction().length).toBe(5);
  expect([model.getTourState(), await model.repository.loadTourState()]).toEqual([3, 3]);
});

test('practice ends at once, even if the back-end has not answered since the end of the last practice', async () => {
  const { model } = await startDay();
  // A placeholder until the promise below hands over its `resolve`. Calling it later lets the
  // back-end answer.
  let answer = () => undefined as unknown;
  const asked = vi
    .spyOn(model.registration, 'requestCurrentRegistration')
    .mockReturnValueOnce(new Promise<void>((resolve) => (answer = resolve)));
  for (const isOn of [true, false, true, false]) {
    model.setTrainingMode(isOn);
    await expect.poll(() => model.trainingState.state).toBe(isOn ? 'on' : 'off');
    // The count stays at 1 after the second practice, too, because the first request is still open
    // and no other one is sent.
    if (!isOn) await expect.poll(() => asked.mock.calls.length).toBe(1);
  }
  answer();
  await expect.poll(() => model.groupageCache._data.transaction().length).toBe(5);
});

test('a late answer from training mode does not delete what the driver has entered after it', async () => {
  const { model, takeReports } = await startDay();
  takeReports();
  let answer = (_update: unknown) => undefined as unknown;
  const asked = vi.spyOn(model.webService, 'getGroupageData');
  // Fetches an answer in advance, to be delivered late. This is the first call of the spy, so the
  // held request below is the second.
  const sample = await model.webService.getGroupageData(true, '1');
  asked.mockReturnValueOnce(new Promise((resolve) => (answer = resolve as typeof answer)));
  model.setTrainingMode(true);
  await expect.poll(() => model.trainingState.state).toBe('on');
  // Not awaited, because the request cannot finish before `answer` is called.
  const updating = model.requestGroupageServerDataUpdate();
  await expect.poll(() => asked.mock.calls.length).toBe(2);
  model.setTrainingMode(false);
  await expect.poll(() => model.trainingState.state).toBe('off');
  await expect.poll(() => model.groupageCache._data.transaction().length).toBe(5);
  const stop = await workAtStop(model, 'T4711-1');
  await stop.report({ 'T4711-1-1': 'C50' });
  // Delivers the practice answer in the middle of the driver's work on the real tour.
  answer(sample);
  // The empty set shows that the answer is dropped instead of applied.
  expect((await updating).getItemCount()).toBe(0);
  await stop.end();
  await model.triggerDataTransmission();
  expect(takeReports().statuses).toEqual(['T4711-1-1 C50']);
  asked.mockRestore();
});

test('the order that the driver gives to the stops is stored, and sent to the back-end on demand', async () => {
  const { model, takeReports, readStatuses } = await startDay();
  takeReports();
  const stops = () => model.getGroupageDataForTasks('tra', [], ['tra']);
  // Without an argument, the numbers come from a new copy of the stored tasks, not from `set`.
  const numbers = (set = stops()) => set.tra().map(({ positionNo }) => positionNo);
  const set = stops();
  // Reverses the order, so the stops get the numbers 5, 4, 3, 2 and 1.
  for (const [index, stop] of set.tra().entries()) stop.positionNo = 5 - index;
  await model.saveTraPositionNo(set);
  expect(takeReports().statuses).toEqual([]);
  // Clears the numbers in this set only, to prove that the next line brings back the saved ones.
  for (const stop of set.tra()) stop.positionNo = 0;
  model.restoreTraPositionNo(set);
  expect(numbers(set)).toEqual([5, 4, 3, 2, 1]);

  set.tra()[0]!.positionNo = 6;
  set.tra()[0]!.sorted(true);
  await model.updateTransactionSorted([set.tra()[0]!]);
  await model.saveTraPositionNo(set, true);
  await model.triggerDataTransmission();
  // With `true`, a CHO is sent for each of the five stops, even though only the first number has
  // changed since the last save.
  expect(takeReports().statuses).toEqual([1, 2, 3, 4, 5].map((stop) => `T4711-${stop} CHO`));
  // CHO is only reported and does not replace the status of the stop.
  expect(await readStatuses('T4711-1')).toEqual(['ACP']);
  // Fills memory again, so the checks below show what was really stored.
  await model.fillGroupageCache();
  expect(numbers()).toEqual([6, 4, 3, 2, 1]);
  expect(
    stops()
      .tra()
      .map(({ sorted }) => !!sorted()),
  ).toEqual([true, false, false, false, false]);
});

test('practice has its own tour, messages and updates, and nothing of them stays', async () => {
  const { backend, model, takeReports, update } = await startDay();
  takeReports();
  await model.mdSettings.checkForUpdate();
  // The new configuration has no address of a back-end.
  model.webService.client.setBackendUrl(`${backend.url}/DataServices/`);
  model.setTrainingMode(true);
  await expect.poll(() => model.isTrainingModeEnabled()).toBe(true);
  await model.requestGroupageServerData();
  // Practice plays its own change of the plan, a new pickup. It comes once, so the next update is
  // empty.
  expect(await update()).toContain('T4711-6 MAD');
  expect(await update()).toEqual([]);
  const stop = await workAtStop(model, 'T4711-6');
  await stop.report({ 'T4711-6-1': 'C50' });
  await stop.end();
  expect((await model.requestMessengerUpdate(false)).messages).toHaveLength(1);
  // Triggers the transmission during practice. The last check shows that the C50 has not reached
  // the real back-end.
  await model.triggerDataTransmission();

  model.setTrainingMode(false);
  await expect.poll(() => model.trainingState.state).toBe('off');
  await expect.poll(() => model.groupageCache._data.transaction().length).toBe(5);
  // The message from practice is gone, and just the real one is left.
  await expect
    .poll(async () => (await model.getMessengerData()).messages.map(({ subject }) => subject))
    .toEqual(['Tor 3']);
  expect(takeReports().statuses).toEqual([]);
});
