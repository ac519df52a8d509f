/*
 * Runs operations on one state, then builds new states on the same folder, as a restart would, and
 * compares what they restore. Each call of `start` replays the lines that earlier states have
 * appended to the shared file, so the order of the steps matters.
 */
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { expect, onTestFinished, test } from 'vitest';
import type { HostTours } from './hostTours';
import { operations } from './operations';
import { persistState } from './persistState';
import { Services } from './services';

test('after a restart, the back-end still has the changed tours and the reports of today', async () => {
  const folder = await mkdtemp(`${tmpdir()}/received-`);
  onTestFinished(() => rm(folder, { recursive: true }));
  const start = () => {
    const { state } = new Services(operations, () => undefined, true);
    // The file is replayed here, before the helpers below can ask for anything.
    persistState(folder, state);
    const ask = (operation: string, Reqdata: object) => {
      const parameters = { RequestBasisData: { Device: { UniqueNo: 'U1' } }, Reqdata };
      return operations[`OrderData/json/${operation}`]!({ operation, parameters, headers: {} }, state);
    };
    const report = (TaskId: string, Value: string, DateTime = new Date().toISOString()) => {
      const element = { TaskId, Status: { Value, DateTime, StatusAddInfo: {} } };
      const GroupageService = { TransactionElementList: [element] };
      return ask('SetGroupageServiceStatusList', [{ GroupageService }]);
    };
    /** Returns the stops that are new to the device, or all stops, with their last statuses. */
    const read = async (DataPreload: boolean) => {
      const answer = await ask('GetGroupageServiceForDevice', { DataPreload });
      const { GroupageService } = (answer as { Response: { GroupageService: HostTours } }).Response;
      return GroupageService.TransactionElementList.filter(({ State }) => !(State & 8)).map(
        ({ TaskId, LastRelevantDeviceStatus: last }) =>
          TaskId + (last ? ` ${(last as { Value: string }).Value}` : ''),
      );
    };
    return { ...state, ask, report, read };
  };

  const before = start();
  // The pickup becomes T4711-6, because the number of the removed T4711-5 is not used again.
  before.dispatcher.change({ remove: 'T4711-5', addPickup: 'T4711' });
  const MappingElementList: object[] = [];
  const added = { MappingElementList, TransactionElementList: [{ MappingId: 'S' }] };
  await before.ask('AddGroupageService', { GroupageService: added });
  const yesterday = new Date(Date.now() - 86_400_000).toISOString();
  for (const id of ['T4711-1', 'T4711-2', 'T4711-3']) await before.report(id, 'MAD');
  await before.report('T4711-4', 'MAD', yesterday);
  // This status arrives after the MAD of today but carries an older time, so a restart drops it
  // and keeps the MAD.
  await before.report('T4711-1', 'ANK', yesterday);
  await before.report('T4711-6', 'ANK');

  await before.ask('OpenProcessing', { LogOnParameter: [{ ProcessRefId: 'RT4711' }, {}] });
  // The two log-ons have opened two processings, and only the first is closed.
  const [ended, open] = before.reports.processings.keys();
  await before.ask('CloseProcessing', { LogOffParameter: [{ UniqueIdentifier: ended }] });

  // Stops that are moved to another tour are not sent to the device.
  before.devices.register({ Device: { No: '1', UniqueNo: 'U1' }, ComObj: { Branch: '12', Tour: '4711' } });
  before.dispatcher.reroute(['T4711-3'], { Tour: '4712' });

  const after = start();
  // T4711-1 and T4711-2 are missing because their MAD is of today. The MAD of T4711-4 is of
  // yesterday, so this stop is new again.
  expect(await after.read(false)).toEqual(['T4711-4', 'T4711-6 ANK']);
  // A preload also returns the finished stops, but neither the removed T4711-5 nor the moved
  // T4711-3.
  expect(await after.read(true)).toEqual(['T4711-1', 'T4711-2', 'T4711-4', 'T4711-6 ANK']);
  expect([...after.reports.processings.keys()]).toEqual([open]);
  await after.report('ADDED-S', 'ANK');
  // A third start shows that reports made after a restart are stored too. Each id occurs once
  // although the file was replayed twice, because the callbacks that write are set only after the
  // replay.
  expect(start().reports.statuses.map(({ id }) => id)).toEqual(['T4711-6', 'ADDED-S']);
});
