// @vitest-environment jsdom
import { beforeEach, expect, test } from 'vitest';
import { customers as places } from '../../backend/tours';
import { createSqlitePlugin } from '../../platform/testing/sqlite';
import { provideServices } from '../application/providedServices';
import { Model as Contract } from '../contracts/model';
import { moment } from '../core/date';
import { Container } from '../core/dependencyInjection';
import { WebServiceMapper } from '../core/objectMapper';
import { AddressData } from '../model/data/addressData';
import { Customer } from '../model/data/customer';
import { onlineTaskRules } from '../model/onlineTaskRules';
import { startRepository } from '../model/repository/testing/startRepository';
import { modelWith } from '../model/testing/modelWith';
import { mappings } from '../model/webservice/mapping';
import { createWebService } from '../model/webservice/testing/requestTools';
import { startTestBackend } from '../model/webservice/testing/startTestBackend';
import { MdAddress } from './mdAddress';
import { MdAnonymous } from './mdAnonymous';
import { MdCustomer } from './mdCustomer';
import { MdSettings } from './mdSettings';

provideServices();
const settings = Container.get(MdSettings);
/**
 * Chooses whose customers are requested. The branches matter only to the modes that take them from
 * the configuration.
 */
const setMode = (customer: string, customerBranches: string[] = []) =>
  settings.setTemporarySettings({ core: { masterData: { customer, customerBranches } } });
const webService = createWebService();
Container.get(WebServiceMapper).initialize([mappings]);

/**
 * Holds the database of the device. `start` opens the same one again within a test, and each test
 * gets a new one.
 */
let plugin = createSqlitePlugin();

beforeEach(() => {
  plugin = createSqlitePlugin();
});

/** Starts the app again on the same device. */
async function start() {
  const repository = await startRepository(plugin);
  const model = modelWith({
    ...{ repository, webService, lastOnlineState: true },
  });
  Container.provide(Contract, () => model);
  model.onlineTasks.setRules(onlineTaskRules(model));
  await model.onlineTasks.initialize();
  // New managers have no records in memory, so what they return after a second `start` must come
  // from the database.
  const managers = { customers: new MdCustomer(), addresses: new MdAddress(), others: new MdAnonymous() };
  Container.provide(MdCustomer, () => managers.customers);
  Container.provide(MdAddress, () => managers.addresses);
  Container.provide(MdAnonymous, () => managers.others);
  for (const manager of Object.values(managers)) {
    await manager.initialize(model);
    // `initialize` in `MdRecordManager` only schedules the reading for the time after the first
    // page. Awaiting `load` makes sure that the records are there when the test goes on.
    await manager.load();
  }
  return { ...managers, model };
}

/**
 * Addresses are identified by `addrId`, the other records by `id`.
 */
const idsOf = (records: { id?: unknown; addrId?: string }[]) => records.map(({ id, addrId }) => id ?? addrId);
/**
 * The back-end does not know this customer, so its id shows whether the old records are still
 * there or have been replaced.
 */
const old = Object.assign(new Customer(), { id: 'OLD', name1: 'Zeller' });

test('a full update without a network keeps the old customers until the new ones have arrived', async () => {
  setMode('all');
  const backend = await startTestBackend();
  const { customers } = await start();
  await customers.updateCustomers({ customers: [old], requestTime: moment() });
  // Both of the following requests fail with this status; later ones get the normal data of the
  // test back-end.
  backend.prepare('MasterData/json/GetCustomerMasterData', { httpStatus: 503 }, 2);
  await expect(customers.checkForUpdate('', true)).rejects.toThrow();
  // The next request must also ask for all customers, because the full update has failed.
  await expect(customers.checkForUpdate('')).rejects.toThrow();
  expect(idsOf(customers.getCustomerMasterData())).toEqual(['OLD']);

  const later = await start();
  expect(idsOf(later.customers.getCustomerMasterData())).toEqual(['OLD']);
  // The failed full update was kept as an online task over the restart. Running the tasks repeats
  // it, and only now does the old customer disappear.
  await later.model.onlineTasks.run();
  const byName = [...places].sort((a, b) => (a.name < b.name ? -1 : 1)).map(({ id }) => id);
  expect(idsOf(later.customers.getCustomerMasterData())).toEqual(byName);
  await later.customers.checkForUpdate('');
  // After a complete answer, the next request contains its time again and asks for changes only.
  expect(backend.requests.at(-1)?.parameters.Reqdata.LastRequestTime).toBeTruthy();
  expect(idsOf((await start()).customers.getCustomerMasterData())).toEqual(byName);
});

// An undefined request means that none is sent. "registration" needs the registered branch,
// "configuration" uses only the configured ones and ignores branch 9, and "all" names no branch
// although one is configured.
test.each<[mode: string, branches: string[], registered: string, request: object | undefined]>([
  ['no', ['1'], '9', undefined],
  ['registration', [], '', undefined],
  ['registration', [], '9', { BranchNos: ['9'] }],
  ['configuration', [], '9', undefined],
  [
    'configurationIncludeGeofence',
    ['1', '2'],
    '9',
    { BranchNos: ['1', '2'], SearchOptions: [{ IncludeGeoFence: true }] },
  ],
  ['all', ['1'], '9', {}],
])('the customer setting "%s" %j is used at branch "%s"', async (mode, branches, registered, request) => {
  setMode(mode, branches);
  const backend = await startTestBackend();
  const { customers } = await start();
  await customers.checkForUpdate(registered);
  // `toEqual` ignores undefined properties, so `{}` stands for a request in which no branch,
  // option or time has a value.
  expect(backend.requests.map(({ parameters }) => parameters.Reqdata)).toEqual(request ? [request] : []);
});

test('customers are found by their tours and names', async () => {
  const { customers } = await start();
  const unnamed = Object.assign(new Customer(), { id: '1', tourMasterData: [{ no: '7' }] });
  await customers.updateCustomers({ customers: [unnamed, old] });
  // An update without customers is no deletion: both must still be found below.
  await customers.updateCustomers({ customers: [] });
  // An empty list of ids selects all customers. The one without a name comes last, even though its
  // id "1" would sort before "OLD".
  expect(idsOf(customers.getCustomerMasterData([]))).toEqual(['OLD', '1']);
  // Unknown ids are left out and cause no error.
  expect(idsOf(customers.getCustomerMasterData(['1', 'unknown']))).toEqual(['1']);
  expect(idsOf(customers.getCustomerMasterDataByTourNo('7'))).toEqual(['1']);
  expect(idsOf(customers.getCustomerMasterDataByName('Zeller'))).toEqual(['OLD']);
});

test('a full update of addresses replaces only addresses of the requested types', async () => {
  const backend = await startTestBackend();
  const { addresses } = await start();
  const create = (addrType: string, addrId: string) =>
    Object.assign(new AddressData(), { addrType, addrId, branch: '3' });
  // Both addresses have the same id but different types. They must be kept as two records, or
  // replacing the supplier would also remove the depot.
  const known = [create('SUPPLIER', 'OLD'), create('DEPOT', 'OLD')];
  await addresses.updateAddresses({ all: { addresses: known, requestTime: moment() } });
  await addresses.checkForUpdate(['SUPPLIER', 'DEPOT']);
  // An ordinary update adds and removes nothing here, so both old addresses remain.
  expect(idsOf(addresses.getAddressMasterData())).toEqual(['OLD', 'OLD']);
  await addresses.checkForUpdate(['SUPPLIER'], true);
  // Each type is requested on its own: two requests for the first call and one for the second.
  expect(backend.requests).toHaveLength(3);

  // Run on the updated manager and again after a restart, so that memory and database must agree.
  const check = (found: MdAddress) => {
    // The number equals that of the places, so the old supplier is gone.
    expect(found.getAddressMasterData(null, ['SUPPLIER'])).toHaveLength(places.length);
    // The remaining "OLD" is the depot, whose type was not requested. The result has its own
    // order, not that of the ids passed.
    expect(idsOf(found.getAddressMasterData(['K1', 'OLD', 'K2']))).toEqual(['K2', 'K1', 'OLD']);
    // "OLD" belongs to branch 3, so the filter for branch 12 drops it.
    expect(idsOf(found.getAddressMasterData(['K1', 'OLD'], null, '12'))).toEqual(['K1']);
    // An empty filter finds nothing, whereas an empty list of ids selects all customers.
    expect(found.getAddressMasterDataByFilter([])).toEqual([]);
  };
  check(addresses);
  check((await start()).addresses);
});

test('anonymous data are found in the order of the ids, and stay if the back-end has nothing new', async () => {
  await startTestBackend();
  const { others } = await start();
  await others.updateAnonymous({
    A: { data: [{ id: '1' }, { id: 2 as never }] },
    B: { data: [{ id: '1' }] },
  });
  await others.updateAnonymous({ A: { data: null } });
  // The numeric id 2 is found by the string "2", the unknown "0" is skipped, and the "1" of B does
  // not appear among the data of A. The null data sent before have deleted nothing.
  expect(idsOf(others.getAnonymousMasterData('A', ['2', '0', '1']))).toEqual([2, '1']);
  await others.checkForUpdate(['A', 'KESSAN_PRINCIPAL'], true);
  // In a full update, the answer replaces the stored data, so A is now empty.
  expect(idsOf(others.getAnonymousMasterData('A'))).toEqual([]);
  expect(idsOf((await start()).others.getAnonymousMasterData('KESSAN_PRINCIPAL'))).toEqual(['P1']);
});
