// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import { Address } from '../../model/data/address';
import type { BaseVm } from '../baseVm';
import { startBackendAndDevice } from '../testing/startBackendAndDevice';

const HUB = 'INVENTORY_HUB';

interface HostUnit {
  No: string;
  StatusElement: { Value: string };
}

/** Opens a screen with the units of a customer, or with all units. */
async function openUnits({ loadingUnit }: BaseVm, addressId?: string) {
  // The path and the address must be set before `getData`, which builds its filter from them.
  loadingUnit.setInitialConfigPath(HUB, 'loadingUnitManager');
  const address = addressId && Object.assign(new Address(), { id: addressId, valid: true });
  loadingUnit.setInitialData(HUB, [], address || null);
  await loadingUnit.getData();
  // The type stays the same, so repeated notes for an id differ only in status.
  const note = (id: string, status: string) =>
    loadingUnit.saveTruckData(id, 'SWAP_BODY', null, null, { code: status });
  const shown = () =>
    loadingUnit
      .data()
      .loadingUnits()
      .map(({ equipmentId, currentStatus }) => `${equipmentId} ${currentStatus}`);
  return { loadingUnit, note, shown };
}

test('statuses of units reach the back-end in the right order, even if the app is killed', async () => {
  const { backend, startApp } = await startBackendAndDevice();
  let app = await startApp();
  await app.model.registration.change({ items: { deviceId: '1', branch: '12' } });
  // Each new app instance is set offline again, so nothing entered before the last restart can
  // reach the back-end early.
  const restart = async () => {
    app.run.survives(0, async () => undefined);
    app = await startApp();
    app.setOnline(false);
  };
  app.setOnline(false);
  // The same units are noted at two addresses, so the later entry has to win across addresses: WB7
  // is TAKEN at K1, then GIVEN at K2.
  await (await openUnits(app.openModule('first'), 'K1')).note('WB7', 'TAKEN');
  await (await openUnits(app.openModule('first'), 'K1')).note('WB6', 'TAKEN');
  await restart();
  await (await openUnits(app.openModule('second'), 'K2')).note('WB6', 'TAKEN');
  await (await openUnits(app.openModule('first'), 'K1')).note('WB6', 'GIVEN');
  await (await openUnits(app.openModule('second'), 'K2')).note('WB7', 'GIVEN');
  await restart();

  const all = await openUnits(app.openModule('all'));
  expect(all.shown()).toEqual(['WB6 GIVEN', 'WB7 GIVEN']);
  // The request for the name of the place is never answered.
  vi.spyOn(app.model, 'getGeoFencesByGeoCoordinate').mockReturnValue(new Promise(() => {}));
  // The calls are not awaited. Each shows its unit before its first `await`, so the next line can
  // already expect DAMAGED.
  for (const status of ['TAKEN', 'DAMAGED']) all.note('WB8', status).catch(() => undefined);
  expect(all.shown()).toEqual(['WB8 DAMAGED', 'WB6 GIVEN', 'WB7 GIVEN']);
  // Newly opened screens read the storage, so this waits until the entries are stored before the
  // app is killed.
  await vi.waitFor(async () =>
    expect((await openUnits(app.openModule('next'))).shown()).toEqual(all.shown()),
  );
  await restart();

  const stop = await openUnits(app.openModule('second'), 'K2');
  app.setOnline(true);
  // The update sends the driver's entries first and then adds WB1 and WB2 from the back-end.
  await stop.loadingUnit.setDataRequest();
  expect(stop.shown().sort()).toEqual(['WB1 PARKED', 'WB2 PARKED', 'WB6 GIVEN', 'WB7 GIVEN', 'WB8 DAMAGED']);
  // A vehicle check that has coupled units ends like this.
  await stop.note('WB9', 'COUPLED');
  // WB9 has not been sent yet. Deleting puts it into the queue first, so it still appears below.
  await stop.loadingUnit.deleteLoadingUnitsForProcess(HUB);
  expect((await openUnits(app.openModule('all'))).shown()).toEqual([]);
  await app.model.webserviceQueue.run();
  const sent = backend.state.entries['LoadingUnit/json/SetLoadingStatusUnit'] as HostUnit[];
  // WB6 TAKEN was noted twice but is sent once. WB8 TAKEN is missing, because DAMAGED followed
  // before the units were sent.
  expect(sent.map(({ No, StatusElement }) => `${No} ${StatusElement.Value}`)).toEqual([
    'WB7 TAKEN',
    'WB6 TAKEN',
    'WB6 GIVEN',
    'WB7 GIVEN',
    'WB8 DAMAGED',
    'WB9 COUPLED',
  ]);
});
