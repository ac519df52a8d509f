import { expect, test } from 'vitest';
import { LoadingUnit } from '../data/loadingUnit';
import { MiscItem } from '../data/miscItem';
import { startDevice } from '../testing/startDevice';
import { make } from '../webservice/testing/requestTools';
import { startTestBackend } from '../webservice/testing/startTestBackend';

const swapBody = (equipmentId: string) => make(LoadingUnit, { equipmentId, checkpoint: 'INVENTORY_HUB' });

test('what the driver notes on equipment is sent once, and before the back-end is asked for it', async () => {
  const known = 'LoadingUnit/json/GetLoadingUnitByBranches';
  const backend = await startTestBackend({ [known]: () => ({ Result: [{ Id: 'WB9' }] }) });
  const { model } = await startDevice();
  const unit = swapBody('WB7');
  await model.saveLoadingUnit(unit);
  await model.saveLoadingUnit(swapBody('WB8'), true);
  await model.saveMiscItem(make(MiscItem, { ident: 'K1', itemType: 'KEY' }));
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

  await model.saveLoadingUnit(unit);
  await model.sendUnsentLoadingUnits();
  await model.webserviceQueue.run();
  expect(backend.requests).toHaveLength(4);
});

test('with its loading units the device forgets when it had asked for them, also for its next start', async () => {
  const { model, repository } = await startDevice();
  const request = { timestamp: '2026-12-24T08:00:00.000Z', branch: '12' };
  const name = 'lastUpdateLoadingUnitRequestTime';
  for (const fails of [false, true]) {
    model.setLastUpdateLoadingUnitRequestTime(request);
    await model.savePersistantData(name, JSON.stringify(request));
    if (fails) repository.deleteLoadingUnits = () => Promise.reject(new Error('full'));
    await model.deleteLoadingUnits('INVENTORY_HUB').catch(() => undefined);
    expect(model.getLastUpdateLoadingUnitRequestTime()).toBeNull();
    expect(await model.loadPersistantData(name)).toBeUndefined();
  }
});

test('in training mode a driver has the items that were noted for it', async () => {
  const { model, queueModel } = await startDevice();
  queueModel.isTraining = true;
  const find = async () => (await model.requestItemTransactions('7', 'items')).map(({ item }) => item?.no);
  expect(await find()).toEqual([]);
  await model.savePersistantData('items', '{"items":["A1","B2"]}');
  expect(await find()).toEqual(['A1', 'B2']);
  await model.savePersistantData('items', '{"items":');
  expect(await find()).toEqual([]);
});
