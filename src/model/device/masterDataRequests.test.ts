// @vitest-environment jsdom
import { expect, test } from 'vitest';
import type { MasterDataAnswer, MasterDataParameters } from '../../contracts/masterDataRequests';
import { BusyItemType } from '../../core/busyItem';
import { BusyStack } from '../../core/busyStack';
import { moment } from '../../core/date';
import { Container } from '../../core/dependencyInjection';
import { ObjectFactory } from '../../core/objectFactory';
import { WebServiceMapper } from '../../core/objectMapper';
import { MdSettings } from '../../masterData/mdSettings';
import { MdStatus } from '../../masterData/mdStatus';
import { ComObject } from '../data/comObject';
import { recordClasses } from '../data/recordClasses';
import { modelWith } from '../testing/modelWith';
import { mappings } from '../webservice/mapping';
import { createWebService } from '../webservice/testing/requestTools';
import { startTestBackend } from '../webservice/testing/startTestBackend';

Container.get(ObjectFactory).initialize([recordClasses]);
Container.get(WebServiceMapper).initialize([mappings]);
/**
 * The web service and the model are created once, when the module is loaded, and are shared by all
 * tests below.
 */
const webService = createWebService();
/**
 * Contains just what the requests below read. There is no getHubComObj, so the test of the stock
 * locations depends on tracking settings that do not choose the hub.
 */
const registration = { getBranch: () => '12', getUserName: () => '', getComObj: () => new ComObject() };
/**
 * The real settings are passed in because the requests for stock locations and order templates
 * read them.
 */
const model = modelWith({ webService, registration, mdSettings: Container.get(MdSettings) });

type Ask = (parameters?: MasterDataParameters) => Promise<MasterDataAnswer | null>;

// The last value is true for kinds that arrive in full even if a time is given. Most of these ask
// functions ignore the parameters; the one for items passes them on and still gets all items.
test.each<[kind: string, ask: Ask, isAlwaysComplete?: boolean]>([
  ['vehicles', (parameters) => model.requestVehicleMasterData(parameters)],
  ['vehicle types', () => model.requestVehicleTypeMasterData(), true],
  ['packings', (parameters) => model.requestPackingMasterData(parameters?.lastRequestTime)],
  ['stock locations', () => model.requestStockLocationMasterData(), true],
  ['branches', () => model.requestBranchesMasterData(), true],
  ['contacts', (parameters) => model.requestContactsMasterData(parameters)],
  ['drivers', (parameters) => model.requestDriverMasterData(false, parameters)],
  ['subcontractors', (parameters) => model.requestSubcontractorMasterData(false, parameters)],
  ['users', (parameters) => model.requestUserMasterData(false, parameters)],
  ['templates of orders', () => model.requestRepOrdersMasterData(), true],
  ['loading units', (parameters) => model.requestLoadingUnitMasterData(parameters)],
  ['items', (parameters) => model.requestMiscItemMasterData(parameters), true],
  ['storage points', (parameters) => model.requestStoragePointsMasterData(parameters)],
])('the back-end sends %s, and later only new ones', async (_kind, ask, isAlwaysComplete = false) => {
  await startTestBackend();
  // An answer of null and one without content both count as 0 entries.
  const sizeOf = (answer: MasterDataAnswer | null) => Object.keys(answer?.content ?? {}).length;
  expect(sizeOf(await ask())).toBeGreaterThan(0);
  // Nothing can be newer than the present moment, so the answer must be empty unless the kind
  // always arrives in full.
  expect(sizeOf(await ask({ lastRequestTime: moment() })) > 0).toBe(isAlwaysComplete);
});

test.each([
  'requestVehicleTypeMasterData',
  'requestStockLocationMasterData',
  'requestBranchesMasterData',
] as const)('the app shows that the driver has to wait for %s', async (name) => {
  await startTestBackend();
  // The promise is not awaited yet, because the busy item has to be seen while the request is
  // still running.
  const answer = model[name](true);
  expect(Container.get(BusyStack).getTop(BusyItemType.SYNC)).toBeDefined();
  // Waits for the end of the request, so that it does not run on into the next test.
  await answer;
});

test("the statuses that a partner's tour can have are added to the others", async () => {
  const backend = await startTestBackend();
  // The texts are nested by checkpoint, unit and status number.
  const StatusMasterData = { HOST: { UNIT: { status: { 1: { text: 'Fine' } } } } };
  const answer = { Response: { StatusMasterData } };
  backend.prepare('GroupageServiceProcessing/json/GetQorEStatusMasterData', { answer });
  await model.requestGetStatusMasterData({ checkpoint: 'HOST' });
  // The request itself returns nothing, so its effect is read from the shared MdStatus. The lookup
  // has to find 'UNIT' although it is asked for the shorter, lower-case 'uni'.
  expect(Container.get(MdStatus).getStatus('HOST', 'uni', '1')?.text).toBe('Fine');
});
