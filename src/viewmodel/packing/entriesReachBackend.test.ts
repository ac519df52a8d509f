// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import { moment } from '../../core/date';
import type { BaseVm } from '../baseVm';
import { startBackendAndDevice } from '../testing/startBackendAndDevice';

/**
 * Used both as the checkpoint and for the path of the settings, and again when the units are
 * requested after the restart.
 */
const HUB = 'INVENTORY_HUB';

/**
 * Plays the driver who gives 10 pallets, takes back 7 and explains the missing 3.
 */
async function countPallets({ groupage, packing }: BaseVm): Promise<void> {
  packing.setCheckpointSettings([...groupage.data().tra()]);
  packing.createNewPackingStructure(groupage.data());
  packing.getPackingFromItem(packing.packingData(), true, true);
  const entry = packing.packingData()[0]!;
  const [, current] = entry.editPacking()[0]!;
  // The counts are texts, as an input field delivers them. The back-end is expected to get
  // numbers.
  current.deliver('10');
  current.return('7');
  // 7 returned and 0 explained do not reach the 10 delivered.
  expect(packing.isPackingFinished()).toBe(false);
  // Fills `differenceReasonCodes`, which the next line reads. Without it there would be no input
  // for DAMAGED.
  packing.getReasonCodes();
  packing.initPackingDifferences(entry, packing.differenceReasonCodes()!);
  entry.editPackingDifferences().DAMAGED!.numberOfDifferences('3');
  // The check below adds up the saved reasons, not the inputs. Only after this step do 7 + 3 cover
  // the 10.
  packing.savePackingDifferences(entry);
  expect(packing.isPackingFinished()).toBe(true);
  packing.savePackingInfoToJob({}, true);
}

/**
 * Enters a cash amount for the jobs that have payment data, and saves the total to the first of
 * them.
 */
function collectCash({ groupage, payment }: BaseVm): void {
  const jobs = [...groupage.data().job()].filter(({ target }) => target.hasPaymentData());
  payment.getPaymentFromJob('target', { job: () => jobs });
  const entered = payment.getEditPayment(1);
  // The decimal comma is deliberate: the back-end has to receive the number 30.3.
  if (entered) entered.value('30,30');
  expect(payment.checkPaymentNext()).toBe(true);
  payment.savePaymentToJob(jobs[0]!, 'TOTAL', 'CASH', 'EUR', '', moment());
}

/** Opens the stored swap bodies of the branch. */
async function openUnits({ loadingUnit }: BaseVm) {
  loadingUnit.setInitialCheckpoint(HUB);
  loadingUnit.setInitialConfigPath(HUB, 'loadingUnitManager');
  await loadingUnit.getData();
  // A function rather than a list, so that each call reads the present statuses. Sorting makes the
  // comparison independent of their order.
  const statuses = () =>
    loadingUnit
      .data()
      .loadingUnits()
      .map(({ equipmentId, currentStatus }) => `${equipmentId} ${currentStatus}`)
      .sort();
  return { loadingUnit, statuses };
}

test('packing, payments, loading units, keys and bookings reach the back-end once, even after a restart', async () => {
  const { backend, startApp } = await startBackendAndDevice({
    settings: { jobPayment: { editPayment: true } },
  });
  const { entries, reports } = backend.state;
  // The spy still calls the real method and only records its arguments. It has to be in place
  // before the app sends anything.
  const taken = vi.spyOn(reports, 'take');
  let app = await startApp();
  await app.model.registration.change({
    items: { deviceId: '1', branch: '12', tourNo: '4711', driverNo: '7' },
  });

  const stop = app.openModule('stop', { settings: 'jobPacking' });
  const { groupage } = stop;
  await stop.software.requestPacking();
  await groupage.requestData(true, false);
  await groupage.getData('tra', 'T4711-1', ['pro', 'tra', 'job', 'uni']);
  await groupage.beginProcessing(false, false, { screen: 'stop' });
  for (const job of groupage.data().job()) groupage.setStatus(job, moment(), 'C50');
  await countPallets(stop);
  // The module was opened with the packing settings, so it needs those for payments before cash
  // can be collected.
  stop.settings(stop.getSettings('jobPayment'));
  collectCash(stop);
  await groupage.saveData();
  await groupage.endProcessing();
  await app.model.triggerDataTransmission();
  // Collects the additional data of all transmitted statuses in one flat list. Statuses without
  // such data drop out.
  const sent = taken.mock.calls
    .flatMap(([, statuses]) => statuses ?? [])
    .flatMap(({ JobElementList }) => JobElementList ?? [])
    .flatMap(({ Status }) => (Status as { AddInfoZel3?: object }).AddInfoZel3 ?? []);
  // `toMatchObject` also compares the length of an array, so a packing or payment that is sent
  // twice fails here.
  expect(sent).toMatchObject([
    {
      PackingList: [
        {
          Id: 'EP',
          Deliver: 10,
          Return: 7,
          DifferenceList: [{ NumberOfDifferences: 3, Reason: { Code: 'DAMAGED' } }],
        },
      ],
    },
    { PaymentInformationList: [{ RecType: 'TOTAL', Value: 30.3, Currency: 'EUR' }] },
  ]);

  let units = await openUnits(stop);
  await units.loadingUnit.setDataRequest();
  expect(units.statuses()).toEqual(['WB1 PARKED', 'WB2 PARKED']);
  // The status is changed without a connection, so it has to outlive the restart on the device.
  app.setOnline(false);
  await units.loadingUnit.saveTruckData('WB1', 'SWAP_BODY', null, { id: 'ZU' }, { code: 'DAMAGED' });
  app.run.survives(0, async () => undefined);
  app = await startApp();
  units = await openUnits(app.openModule('units'));
  expect(units.statuses()).toEqual(['WB1 DAMAGED', 'WB2 PARKED']);
  // Requesting the units again must not bring back the old status PARKED for WB1.
  await units.loadingUnit.setDataRequest(false, false, { checkpoint: HUB });
  expect(units.statuses()).toEqual(['WB1 DAMAGED', 'WB2 PARKED']);
  // One element in the list means that the change was stored once, despite the restart.
  expect(entries['LoadingUnit/json/SetLoadingStatusUnit']).toMatchObject([
    { No: 'WB1', StatusElement: { Value: 'DAMAGED' } },
  ]);

  await units.loadingUnit.getLoadingUnitStatusHistory();
  expect(units.loadingUnit.localData()).toMatchObject([{ equipmentId: 'WB1', currentStatus: 'DAMAGED' }]);

  const { miscItem } = app.openModule('keys');
  await miscItem.setDataRequest({});
  await miscItem.saveData('OUT', miscItem.data()[0]!);
  // Requested again, so that the status OUT is checked after a new request and not just after
  // saving.
  await miscItem.setDataRequest({});
  expect(miscItem.data()).toMatchObject([{ ident: 'S1', currentStatus: 'OUT' }]);
  expect(entries['ItemStatus/json/SetMiscItemStatusList']).toMatchObject([{ Value: 'OUT' }]);

  const { loadingEquipment } = app.openModule('exchange', { settings: 'loadingEquipment' });
  loadingEquipment.setPackingData(true);
  const [, pallets] = loadingEquipment.packingData()[0]!;
  pallets.deliver('5');
  pallets.return(3);
  expect(loadingEquipment.sendPackingData('K1')).toBe(true);
  // `sendPackingData` returns before the bookings arrive, hence the wait. The two counts of one
  // row become two bookings.
  await vi.waitFor(() => expect(entries['PackingAccount/json/DoTransaction']).toHaveLength(2));
  // The direction differs: the 5 delivered go from the supplier to the branch, the 3 returned go
  // from the branch to the supplier.
  expect(entries['PackingAccount/json/DoTransaction']).toMatchObject([
    {
      Amount: 5,
      SourceAccount: { Supplier: { AddrId: 'K1' } },
      DestinationAccount: { Branch: { No: '12' } },
    },
    {
      Amount: 3,
      SourceAccount: { Branch: { No: '12' } },
      DestinationAccount: { Supplier: { AddrId: 'K1' } },
    },
  ]);
  await loadingEquipment.getTransactionForDevice();
  expect(loadingEquipment.counterTransactions()).toMatchObject({ EP: { incoming: 5, outgoing: 8 + 3 } });
});
