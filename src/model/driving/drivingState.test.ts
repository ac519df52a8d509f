// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest';
import { dayTour } from '../../../backend/tours';
import { Model } from '../../contracts/model';
import { moment } from '../../core/date';
import { Container } from '../../core/dependencyInjection';
import { Signal } from '../../core/signal';
import { Bluetooth } from '../../device/bluetooth';
import { InputBlocker } from '../../device/inputBlocker';
import { MdSettings } from '../../masterData/mdSettings';
import { GeoPosition } from '../data/geoPosition';
import type { Transaction } from '../data/task/transaction';
import { makeTourTasks } from '../data/testing/tourTasks';
import { modelWith } from '../testing/modelWith';
import { GroupageCache } from '../tourData/groupageCache';
import { boxSource, DrivingState, positionSource } from './drivingState';

const SECOND = 1000;
const mdSettings = Container.get(MdSettings);
const cache = Container.get(GroupageCache);
const blocked = new Set<unknown>();
const inputBlocker = {
  add: (entry: unknown) => blocked.add(entry),
  remove: (entry: unknown) => blocked.delete(entry),
};
Container.provide(InputBlocker, () => inputBlocker as unknown as InputBlocker);

beforeEach(() => {
  vi.useFakeTimers({ now: moment().startOf('day').add(8, 'hours').toDate() });
  return () => {
    vi.useRealTimers();
    mdSettings.revertTemporarySettings();
    blocked.clear();
  };
});

interface Saved {
  value: string;
  timestamp: string;
  stopAddress?: { id: string };
  transactionIds?: { taskRefId: string }[];
  processIds?: { taskRefId: string }[];
}

function start(core: object, stops: readonly Transaction[] = []) {
  mdSettings.setTemporarySettings({ core });
  const saved: Saved[] = [];
  const sent: string[] = [];
  const routes: unknown[][] = [];
  const stored: Record<string, string> = {};
  const model = modelWith({
    mdSettings,
    groupageCache: cache,
    geoModule: { currentPosition: () => null, getPositionDistance: () => 5000 },
    registration: { getDriverId: () => 'D1' },
    router: { routeTo: (...route: unknown[]) => routes.push(route) },
    getInsideTourGeofence: () => stops.length > 0,
    getInsideStopGeofence: () => false,
    getGeofenceTraMatchCon: () => stops,
    activities: {
      async report(activity: Saved, { localOnly }: { localOnly?: boolean } = {}) {
        saved.push(activity);
        if (!localOnly) sent.push(`${moment(activity.timestamp).format('mm:ss')} ${activity.value}`);
      },
    },
    savePersistantData: async (name: string, text: string) => void Object.assign(stored, { [name]: text }),
    loadPersistantData: async (name: string) => stored[name],
    deletePersistantData: async (name: string) => void delete stored[name],
  });
  Container.provide(Model, () => model);
  const positions = new DrivingState(positionSource);
  const box = new DrivingState(boxSource);
  const locate = (speed = 0) => {
    const position = new GeoPosition();
    position.coord.speed = speed;
    model.speedWatch.onNewPosition(position, true, true);
  };
  return { model, positions, box, saved, sent, routes, stored, locate };
}

/** Reports a state, and lets time pass until the next one. */
function reportState(source: DrivingState, state: number, seconds: number): void {
  source.onReport(moment(), state);
  vi.advanceTimersByTime(seconds * SECOND);
}

test('activities report the start and end of a drive, and a long halt', () => {
  const drivingStateChanged = {
    stopTimeInterval: 60,
    stopTimeUseTimerStartTimeForStatusTime: false,
    travellingTimeInterval: 100,
  };
  const { positions, box, sent } = start({ geo: { generateActivity: true, drivingStateChanged } });
  reportState(positions, 0, 60);
  reportState(positions, 1, 90);
  reportState(positions, 0, 90);
  expect(sent).toEqual(['01:00 DRV', '02:30 HLT', '03:30 HLTT']);
  expect(positions.lastHaltTime?.format('mm:ss')).toBe('02:30');

  reportState(box, 1, 60);
  reportState(box, 0, 119);
  reportState(box, 1, 60);
  expect(sent.splice(0)).toHaveLength(3);
  reportState(box, 0, 60);
  reportState(box, 0, 60);
  expect(sent).toEqual(['07:59 HLTT']);
});

test.each([
  ["{ activityValue: 'OFF', generateActivity: true }", ['OFF']],
  ["{ activityValue: 'OFF' }", []],
  [`'{"activityValue":"OFF","generateActivity":true}'`, ['OFF']],
  ["'no JSON'", []],
  ['missing.member', ['DRV']],
])(
  'the setting %s decides which activity is sent at the start of a drive',
  (firstTravellingTimeActivityStatus, expected) => {
    const drivingStateChanged = { firstTravellingTimeActivityStatus };
    const { positions, sent } = start({ geo: { generateActivity: true, drivingStateChanged } });
    reportState(positions, 1, 1);
    expect(sent.map((text) => text.slice(6))).toEqual(expected);
  },
);

test('an activity contains the stop where the vehicle is, or the one on which the driver has worked', () => {
  cache.initialize(makeTourTasks([dayTour], cache._makeSet()));
  const [first, second] = cache._data.transaction();
  const followWorkflow = ['wf'];
  const geo = {
    generateActivity: true,
    generateStopAddress: true,
    generateStopReference: true,
    generateProcessReferences: true,
    drivingStateChanged: { followWorkflow },
  };
  const read = ({ stopAddress, transactionIds, processIds }: Saved) => [
    stopAddress?.id,
    transactionIds?.[0]?.taskRefId,
    processIds?.[0]?.taskRefId,
  ];
  const inside = start({ geo }, [first!]);
  reportState(inside.positions, 1, 1);
  expect(read(inside.saved[0]!)).toEqual([first!.target.address.id, first!.taskRefId, dayTour.id]);
  expect(inside.routes).toMatchObject([['followWorkflow', { followWorkflow, state: 1 }]]);

  const outside = start({ geo });
  reportState(outside.positions, 1, 60);
  reportState(outside.positions, 0, 60);
  second!.currentStatus.datetime = moment();
  reportState(outside.positions, 1, 60);
  expect(outside.saved.map((activity) => read(activity)[1])).toEqual([
    undefined,
    undefined,
    second!.taskRefId,
  ]);

  cache._data.process()[0]!.toTime = moment().toISOString();
  reportState(outside.positions, 0, 60);
  expect(outside.saved.at(-1)!.processIds, 'the tour was deleted').toBeUndefined();
});

test('the screen is locked while the vehicle is known to drive', () => {
  const { positions, box, locate } = start({ lockUserInterfaceWhileDriving: true });
  reportState(positions, 1, 200);
  locate();
  vi.advanceTimersByTime(299 * SECOND);
  expect(blocked.size).toBe(1);
  vi.advanceTimersByTime(SECOND);
  expect(blocked.size, 'in a hall without reception').toBe(0);
  locate();
  expect(blocked.size, 'on the road again').toBe(1);
  reportState(positions, 0, 1);
  locate();
  expect(blocked.size).toBe(0);

  reportState(box, 1, 1000);
  reportState(positions, 1, 1000);
  expect(blocked.size, 'the box has reported a drive').toBe(1);
  reportState(box, 0, 1);
  locate();
  expect(blocked.size).toBe(0);
  reportState(box, 1, 1);
  mdSettings.setTemporarySettings({});
  reportState(box, 1, 1);
  expect(blocked.size, 'switched off').toBe(0);
});

test('a lock by the box ends with its connection, unless the positions show that the vehicle drives', () => {
  const boxState = new Signal<[isStarted: number, level: number]>();
  Container.provide(Bluetooth, () => ({ addDravikStateListener: boxState.add }) as unknown as Bluetooth);
  const { driving } = start({ lockUserInterfaceWhileDriving: true }).model;
  const lose = () => boxState.dispatch(1, 0);
  const isLocked = () => blocked.size > 0;
  driving.onBox(moment(), 1);
  expect(isLocked()).toBe(true);
  lose();
  expect(isLocked()).toBe(false);
  driving.onBox(moment(), 1);
  expect(isLocked(), 'the box reports the drive again').toBe(true);

  driving.onPositions(moment(), 1);
  lose();
  lose();
  expect(isLocked()).toBe(true);
  vi.advanceTimersByTime(300 * SECOND);
  expect(isLocked(), 'in a hall').toBe(false);
  lose();
  driving.onPositions(moment(), 0);
  expect(isLocked()).toBe(false);
});

test('a function of the settings runs once after several positions at another speed', () => {
  const speedCheck = {
    speedThreshold: 50,
    executeFunctionAboveSpeed: "const name = 'fast'; self.router.routeTo(name)",
    executeFunctionBelowSpeed: 'missing.member()',
  };
  const { locate, routes } = start({ geo: { speedCheck } });
  for (const speed of [55, 60, 49, 58, 59]) locate(speed);
  expect(routes).toEqual([]);
  for (const speed of [61, 62, 63, 10, 10, 10]) locate(speed);
  expect(routes).toEqual([['fast']]);
});

test('a function of the settings can set the driving state, and start its timer', () => {
  const followWorkflow = ['wf'];
  const later = { travellingTimeInterval: 60, travellingTimeFollowWorkflow: ['later'] };
  const executeFunctionAboveSpeed = 'self.setDrivingState(1); self.startDrivingStateChangedTimer(1)';
  const speedCheck = { speedThreshold: 5, numberOfDetections: 1, executeFunctionAboveSpeed };
  const { model, locate, routes } = start({
    geo: { speedCheck, drivingStateChanged: { followWorkflow, ...later } },
  });
  locate(10);
  expect([model.getDrivingState(), model.setDrivingState(1), model.getDrivingStateD8()]).toEqual([1, 1, 0]);
  vi.advanceTimersByTime(60 * SECOND);
  const [now, then] = [followWorkflow, ['later']].map((workflow) => ({ followWorkflow: workflow, state: 1 }));
  expect(routes).toMatchObject([
    ['followWorkflow', now],
    ['followWorkflow', then],
  ]);
});

test('activities are sent and the screen is locked even if the settings have set the driving state before', () => {
  const { positions, sent } = start({ lockUserInterfaceWhileDriving: true, geo: { generateActivity: true } });
  for (const state of [1, 0]) {
    positions.set({ state, time: moment() });
    reportState(positions, state, 60);
    expect(blocked.size).toBe(state);
  }
  expect(sent).toEqual(['00:00 DRV', '01:00 HLT']);
});

test('the periods in which the vehicle was fast survive a restart, and are reported once', async () => {
  const geo = { generateStatisticActivity: true, statisticNumberOfDetections: 1 };
  const { model, locate, routes, stored } = start({ geo });
  model.speedWatch.applySpeedSettings();
  await vi.advanceTimersByTimeAsync(0);
  for (const speed of [80, 0, 90]) locate(speed);
  model.speedWatch.applySpeedSettings(true);
  await vi.advanceTimersByTimeAsync(2 * 3600 * SECOND);
  expect(routes).toMatchObject([
    ['activity', { value: 'SPEST', speedAboveThresholdList: [{ startMileage: 5000, endMileage: 5000 }] }],
  ]);
  expect(stored).toEqual({});
});
