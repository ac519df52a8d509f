// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest';
import { dayTour } from '../../../backend/tours';
import { Container } from '../../core/dependencyInjection';
import type { GeoFence } from '../data/geoFence';
import { Processing } from '../data/task/processing';
import { makeTourTasks } from '../data/testing/tourTasks';
import { circle, startMonitor } from '../geofences/testing/startMonitor';
import { GroupageCache } from '../tourData/groupageCache';

// Vitest runs the function returned here after each test, so the real clock is back before the
// next one. With fake timers, the periodic check of the monitor runs only when a test advances the
// time.
beforeEach(() => {
  vi.useFakeTimers();
  return () => vi.useRealTimers();
});

/** Starts geofencing with a tour in which each stop has two geofences: one of its address, and one from its plan. */
function startTour(transactionMatchMode: string) {
  const { monitor, model, configure } = startMonitor({ mode: 'off' });
  model.checkForGeofenceUpdate = () => undefined;
  const cache = Container.get(GroupageCache);
  const tours = makeTourTasks([dayTour], cache._makeSet());
  for (const { target } of tours.transaction()) {
    // The stops all get circles at the same two places, so the entries of the table can only be
    // told apart by their application and their taskIdList.
    target.address.geoFence = circle(0);
    target.geoFenceList = [circle(500)];
  }
  cache.initialize(tours);
  configure({ tourGeofence: { transactionMatchMode }, stopGeofence: { enableGeofence: true } });
  model.tourGeofences.applyGeoFencingSettings();
  // Returns one id list per entry. Stops combined to one geofence would show up as a single list
  // with several ids.
  const list = (application: number) =>
    monitor._geoFenceTable
      .filter((entry) => entry.application === application)
      .map((entry) => entry.taskIdList);
  return { monitor, model, cache, list };
}

test.each(['all', 'process', 'checkpoint'])('each stop has its geofences in the mode "%s"', (mode) => {
  const { list } = startTour(mode);
  const stops = dayTour.stops.map(({ id }) => [id]);
  // Without a comparator, sort() compares the inner lists as strings, so the stops of dayTour have
  // to be listed in ascending string order of their ids.
  expect(list(1).sort()).toEqual(stops);
  expect(list(4).sort()).toEqual(stops);
});

test('a finished stop has no geofence, and a stop is in use while a screen works on it', () => {
  const { monitor, model, cache, list } = startTour('all');
  const [first, second] = dayTour.stops;
  const task = { level: 'tra', refId: '', checkpoint: '', value: '', orderState: 1100, done: null } as const;
  model.tourGeofences.updateGeoFencingStates({ [first.id]: task });
  cache._data.getIdMap().tra[first.id].currentStatus.orderState = 1100;
  model.tourGeofences.updateGeoFencing();
  expect(list(1).length).toBe(dayTour.stops.length - 1);

  const screen = cache.getData(['tra'], 'tra', { taskRefId: second.id });
  cache.subscribeForChanges(screen);
  // A subscribed screen alone does not put the stop in use; that begins when its processingRef is
  // set. One stop in use is then enough for a whole list of ids.
  expect(model.checkTransactionsInUse([second.id])).toBe(false);
  screen.processingRef = new Processing(7);
  expect(model.checkTransactionsInUse([first.id, second.id])).toBe(true);
  expect(model.checkTransactionsInUse([first.id])).toBe(false);
  cache.unsubscribeForChanges(screen);
  expect(monitor.getTransactionMatchMode()).toBe('all');
});

/**
 * Starts geofencing with depots.
 *
 * @param answers the answers of the back-end by branch; without one, the request fails
 */
function startDepots(answers: Record<string, GeoFence[]>, stored: Record<string, string> = {}) {
  let branch = 'B1';
  const started = startMonitor({ depotGeofence: { enableGeofence: true } }, undefined, {
    registration: { getBranch: () => branch },
    webService: {
      // An empty list is truthy, so a branch with [] gets an answer without depots, while a branch
      // without an entry fails.
      async getDepotAddressMasterData(branchId: string) {
        if (!answers[branchId]) throw new Error('no network');
        return { content: answers[branchId] };
      },
    },
    onlineTasks: {
      // Makes a single attempt and passes its failure on, so update() needs no waiting for
      // repetitions.
      tryUntilDone: (_category: unknown, _request: unknown, attempt: () => unknown) => attempt(),
    },
    loadPersistantData: async (name: string) => stored[name],
    savePersistantData: async (name: string, text: string) => void Object.assign(stored, { [name]: text }),
    deletePersistantData: async (name: string) => void delete stored[name],
  });
  return {
    ...started,
    stored,
    // The default is evaluated at each call, so update() without an argument keeps the branch set
    // last. A failed request is swallowed, because the table left behind is what the tests
    // examine.
    async update(newBranch = branch) {
      branch = newBranch;
      await started.model.updateDepotGeoFencing().catch(() => undefined);
      return started.monitor._geoFenceTable.map(({ geoFence }) => geoFence.id);
    },
  };
}

test('without network the depots of the last answer are watched, each once', async () => {
  const answers: Record<string, GeoFence[]> = { B1: [circle(0, { id: 1 }), circle(500, { id: 2 })] };
  const { update, stored } = startDepots(answers);
  expect(await update()).toEqual([1, 2]);
  delete answers.B1;
  // The failed request leaves the table alone, and the stored depots are loaded only into an empty
  // table, so 1 and 2 do not appear twice.
  expect(await update()).toEqual([1, 2]);
  // Sharing the stored object imitates a restart of the app: the table is empty, but the last
  // answer is still there.
  const restarted = startDepots(answers, stored);
  expect(await restarted.update()).toEqual([1, 2]);
  restarted.configure({});
  expect(await restarted.update(), 'switched off').toEqual([]);
  expect(stored).toEqual({});

  // This text has neither an owner nor a geoFences list, so it is taken as one geofence and not as
  // that of another branch.
  const depotGeofence = JSON.stringify(circle(0, { id: 3 }));
  expect(await startDepots({}, { depotGeofence }).update(), 'stored by an earlier version').toEqual([3]);
});

test('a departure from the depot is detected while the back-end does not answer, or sends the depots again', async () => {
  const period = 5000;
  const depots = { B1: [circle(0, { id: 1 })] };
  const { update, stored, drive, takeReports } = startDepots(depots);
  await update();
  drive(0);
  vi.advanceTimersByTime(period);
  // The first check found the vehicle inside, which counts as initial and reports no arrival. The
  // new answer then comes between two checks: if depot 1 lost its state, 900 would be another
  // first check and no departure would be reported.
  drive(900);
  depots.B1 = [circle(0, { id: 1 }), circle(5000, { id: 2 })];
  await update();
  vi.advanceTimersByTime(period);
  expect(takeReports()).toEqual(['OUT']);

  const next = startDepots({}, stored);
  next.model.webService.getDepotAddressMasterData = () => new Promise(() => undefined);
  // Not awaited, because the request never settles. Advancing by 0 lets the pending promises run,
  // so the stored depots are watched before the first drive.
  next.model.updateDepotGeoFencing();
  await vi.advanceTimersByTimeAsync(0);
  for (const metres of [0, 900]) {
    next.drive(metres);
    vi.advanceTimersByTime(period);
  }
  expect(next.takeReports()).toEqual(['OUT']);
});

test('after a change of the branch, the depots of the former one are not watched any more', async () => {
  const { update } = startDepots({ B1: [circle(0, { id: 1 })], B2: [] });
  expect(await update()).toEqual([1]);
  // The change of the owner from B1 to B2 empties the table, not the answer: fetchPlaces returns
  // early on an empty list.
  expect(await update('B2')).toEqual([]);
  expect(await update('B3'), 'the back-end does not answer').toEqual([]);
});
