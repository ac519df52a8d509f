/*
 * Runs the model against a test back-end to check how equipment changes and questions about
 * equipment depend on each other. Changes have to leave the queue before a question of the same
 * kind is asked, while unrelated requests must not hold it up. Further tests cover forgetting the
 * last update time after a deletion, and the stored items of the training mode.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { moment } from '../../core/date';
import { ItemManagementTransaction } from '../data/itemManagementTransaction';
import { LoadingUnit } from '../data/loadingUnit';
import { MiscItem } from '../data/miscItem';
import { PackingAccountTransactionHost } from '../data/packingAccountTransactionHost';
import type { Model } from '../model';
import { startDevice } from '../testing/startDevice';
import { make } from '../webservice/testing/requestTools';
import { startTestBackend } from '../webservice/testing/startTestBackend';

const swapBody = (equipmentId: string) => make(LoadingUnit, { equipmentId, checkpoint: 'INVENTORY_HUB' });

test('changes to equipment are sent once, and before the back-end is asked for equipment', async () => {
  const known = 'LoadingUnit/json/GetLoadingUnitByBranches';
  const backend = await startTestBackend({ [known]: () => ({ Result: [{ Id: 'WB9' }] }) });
  const { model } = await startDevice();
  const unit = swapBody('WB7');
  await model.saveLoadingUnit(unit);
  // WB8 is saved as already known to the back-end, so the request below contains one unit, WB7.
  await model.saveLoadingUnit(swapBody('WB8'), true);
  await model.saveMiscItem(make(MiscItem, { ident: 'K1', itemType: 'KEY' }));
  // Two calls at the same time must still lead to a single request for WB7.
  await Promise.all([
    model.sendUnsentLoadingUnits(),
    model.sendUnsentLoadingUnits(),
    model.sendUnsentMiscItems(),
  ]);
  await model.requestLoadingUnitsByBranches(true);
  expect(backend.requests.map(({ operation }) => operation.split('/').at(-1))).toEqual([
    'SetLoadingStatusUnit',
    'SetMiscItemStatusList',
    'GetLoadingUnitByBranches',
  ]);
  expect(backend.requests[0]!.parameters.Reqdata.LoadingUnitElementList).toHaveLength(1);
  expect(backend.requests[2]!.parameters.Reqdata).toEqual({ Branches: ['12'] });

  // Saving the same unit again makes it unsent again, which gives the fourth request.
  await model.saveLoadingUnit(unit);
  await model.sendUnsentLoadingUnits();
  await model.webserviceQueue.run();
  expect(backend.requests).toHaveLength(4);
});

type Ask = (model: Model) => Promise<unknown>;

/**
 * In each row, note puts a change into the queue, operation is the request that sends it, and ask
 * is the question that has to wait for it.
 */
const kinds: [name: string, operation: string, note: Ask, ask: Ask][] = [
  [
    'swap bodies',
    'SetLoadingStatusUnit',
    async (model) => {
      // Swap bodies need two steps, since saving alone leaves them in the repository. The other
      // kinds go straight into the queue.
      await model.saveLoadingUnit(swapBody('WB7'));
      await model.sendUnsentLoadingUnits();
    },
    (model) => model.requestLoadingUnitsByBranches(true),
  ],
  [
    'pallets',
    'PackingAccount/json/DoTransaction',
    (model) =>
      model.requestDoLoadingEquipmentTransaction([make(PackingAccountTransactionHost, { packingNo: 'EP' })]),
    (model) => model.requestPackingAccountTransactionsFromDevice(moment(), moment()),
  ],
  [
    'keys',
    'ItemManagement/json/DoTransaction',
    (model) => model.requestDoItemTransaction([new ItemManagementTransaction()]),
    (model) => model.requestItemTransactions('7', 'items'),
  ],
];

test.each(kinds)(
  'questions about %s wait for the changes that the driver has made, but for no other requests',
  async (_, operation, note, ask) => {
    // Timers such as setTimeout stay real, so that awaited work goes on while the test moves the
    // clock.
    vi.useFakeTimers({ toFake: ['Date', 'performance'] });
    onTestFinished(() => void vi.useRealTimers());
    const backend = await startTestBackend();
    const { model, waiting } = await startDevice();
    // The rejected activity stays in the queue as the unrelated request. The question below is
    // answered although it still waits.
    backend.prepare('SetActivityStatus', { statusName: 'InvalidData' });
    await model.activities.report({ value: 'DRV', timestamp: moment().toISOString() });
    await expect(model.webserviceQueue.run(), 'it rests').rejects.toThrow();
    await ask(model);
    expect(await waiting()).toHaveLength(1);

    vi.advanceTimersByTime(6 * 60_000);
    // From here on the change fails each time it is sent, so no question may get through.
    backend.prepare(operation, { httpStatus: 504 }, Number.POSITIVE_INFINITY);
    await note(model);
    for (let hour = 0; hour < 3; hour++) {
      await expect(ask(model)).rejects.toThrow('AJAX_ERROR');
      vi.advanceTimersByTime(60 * 60_000);
    }
    // The activity has left the queue by now. What remains is the change, which three failed
    // attempts over three hours have not removed.
    expect(await waiting()).toHaveLength(1);
  },
);

test('after loading units were deleted, the next request asks for all of them, even after a restart', async () => {
  const { model, repository } = await startDevice();
  const request = { timestamp: '2026-12-24T08:00:00.000Z', branch: '12' };
  const name = 'lastUpdateLoadingUnitRequestTime';
  // The failing round has to come last, because the replaced method is not restored.
  for (const fails of [false, true]) {
    model.setLastUpdateLoadingUnitRequestTime(request);
    await model.savePersistantData(name, JSON.stringify(request));
    if (fails) repository.deleteLoadingUnits = () => Promise.reject(new Error('full'));
    await model.deleteLoadingUnits('INVENTORY_HUB').catch(() => undefined);
    // Both the value in memory and the stored text must be gone, otherwise a restart would bring
    // the old time back.
    expect(model.getLastUpdateLoadingUnitRequestTime()).toBeNull();
    expect(await model.loadPersistantData(name)).toBeUndefined();
  }
});

test('in training mode, the items of a driver come from a stored text', async () => {
  const { model, queueModel } = await startDevice();
  queueModel.isTraining = true;
  const find = async () => (await model.requestItemTransactions('7', 'items')).map(({ item }) => item?.no);
  expect(await find()).toEqual([]);
  await model.savePersistantData('items', '{"items":["A1","B2"]}');
  expect(await find()).toEqual(['A1', 'B2']);
  // Text that is cut off counts as no items and does not make the call fail.
  await model.savePersistantData('items', '{"items":');
  expect(await find()).toEqual([]);
});
