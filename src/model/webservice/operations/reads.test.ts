/*
 * Checks the read operations of the web service in both directions: the body that a call sends,
 * and the object that the app builds from an answer. Two tables hold most cases, and each row is
 * run through `askBackend`, which gives back the operation asked, the body sent and the result.
 * Separate tests below cover what needs several calls or prepared state, such as training mode,
 * temporary settings or a finished vehicle check. One web service, one container and one
 * registration are shared by all tests, so whatever a test switches on must be reset after it.
 */
import { afterEach, expect, test } from 'vitest';
import { moment } from '../../../core/date';
import { Container } from '../../../core/dependencyInjection';
import { ObjectFactory } from '../../../core/objectFactory';
import { WebServiceMapper } from '../../../core/objectMapper';
import { MdSettings } from '../../../masterData/mdSettings';
import { ComObject } from '../../data/comObject';
import { CoupleState } from '../../data/coupleState';
import { recordClasses } from '../../data/recordClasses';
import { Registration } from '../../data/registrationRecord';
import { Vehicle } from '../../data/vehicle';
import { VehicleCheckResult } from '../../data/vehicleCheckResult';
import { VehicleCheckStatus } from '../../data/vehicleCheckStatus';
import { mappings } from '../mapping';
import { SetVehicleCheckResultTask } from '../task/wsqTaskSetVehicleCheckResult';
import { askBackend } from '../testing/askBackend';
import { createWebService, make } from '../testing/requestTools';
import { startTestBackend } from '../testing/startTestBackend';

/**
 * The rows pass `time` and expect `TIME` in the body, so the string has to be written exactly as a
 * moment is serialized: in UTC, with milliseconds and a final Z. A form such as 08:30Z would name
 * the same instant but fail the comparison.
 */
const TIME = '2024-05-17T08:30:00.000Z';
const time = moment(TIME);
const webService = createWebService();
// Record classes and mappings are registered once for the whole run. The reset after each test
// does not touch them.
Container.get(ObjectFactory).initialize([recordClasses]);
Container.get(WebServiceMapper).initialize([mappings]);
/**
 * The values come back in the expected bodies: branch 46 is sent as `Branch` "46" together with
 * the `ComId` "B46", and the vehicle check further down is found again under V1.
 */
const registration = make(Registration, {
  deviceId: '4711',
  vehicle: make(Vehicle, { vehicleNo: 'V1' }),
  comObj: new ComObject({ branch: '46' }),
});
// The registration already has a driver object, so only its number is filled in. The sender type
// "driver" sends it as `Drivers: [{ No: 'D1' }]`.
registration.driver.driverNo = 'D1';

// Runs after failed tests too. If training mode stayed on, `getStatusMasterData` in the next test
// would return samples without asking the service that the test expects.
afterEach(() => {
  webService.setTrainingMode(false);
  Container.get(MdSettings).revertTemporarySettings();
});

/**
 * Each call is wrapped in a function, because it may start only once `askBackend` runs it. Some
 * rows show how input changes the form: one address type is sent as `AddressType`, two as the list
 * `AddressTypes`, and an empty branch is left out. A null position becomes latitude 0 and
 * longitude 0. With `newOnly` set, the message request carries the NEW flags, and only the listed
 * sender types add their fields. The loading unit operation spells its key `ReqData`, unlike the
 * others. Its `DateTime` is compared by type only, since the call passes no value for it.
 */
const requests: [call: () => Promise<unknown>, operation: string, body: unknown][] = [
  [
    () => webService.getVehicleMasterData({ lastRequestTime: time, branchNoList: [], group: 'TRUCK' }),
    'MasterData/json/GetVehicleMasterData',
    {
      Reqdata: {
        LimitOptions: { FirstRow: 0, LastRow: 0, SortColumn: '', SortDesc: false },
        Filter: { No: '', Group: 'TRUCK', LastRequestTime: TIME },
      },
    },
  ],
  [
    () => webService.getDriverMasterData({ branch: '46', onlyActivated: false, lastRequestTime: time }),
    'MasterData/json/GetDriverMasterData',
    { Reqdata: { Filter: { OnlyActivated: true }, LastRequestTime: TIME } },
  ],
  [
    () => webService.getBranchesMasterData({ branchNos: '46' }),
    'MasterData/json/GetBranches',
    { Reqdata: { BranchNos: ['46'] } },
  ],
  [() => webService.getBranchesMasterData(), 'MasterData/json/GetBranches', { Reqdata: { BranchNos: [] } }],
  [() => webService.getDddDriverEventMasterData(), 'MasterData/json/GetDddDriverEventMasterData', {}],
  [
    () => webService.getStockLocationMasterData(registration.comObj),
    'MasterData/json/GetStockLocationProperties',
    { Reqdata: { ComObject: { ComId: 'B46', Branch: '46' } } },
  ],
  [
    () => webService.getRepOrdersMasterData({ branch: '46' }, { interface: 'OrderManagementProcessing' }),
    'OrderManagementProcessing/json/GetRepOrders',
    {
      Reqdata: { RecType: 'ORDER_TEMPLATE', SearchElements: { Fields: { ActiveOnly: true, Branch: '46' } } },
    },
  ],
  [
    () => webService.getDepotAddressMasterData('46', ['DEPOT']),
    'MasterData/json/GetAddressesByBranchAndType',
    { Reqdata: { BranchNo: '46', AddressType: 'DEPOT' } },
  ],
  [
    () => webService.getDepotAddressMasterData('', ['DEPOT', 'HUB']),
    'MasterData/json/GetAddressesByBranchAndType',
    { Reqdata: { AddressTypes: ['DEPOT', 'HUB'] } },
  ],
  [
    () =>
      webService.getCustomerMasterData([], time, [
        { type: 'ADDRESS_FILTER_EXACT', name1: 'A', maxResults: 3 },
        { type: 'RADIUS_SEARCH', radius: 5 },
      ]),
    'MasterData/json/GetCustomerMasterData',
    {
      Reqdata: {
        SearchOptions: [
          {
            AddressFilter: { Name1: 'A' },
            Type: 'ADDRESS_FILTER_EXACT',
            MaxResults: 3,
            IncludeGeoFence: false,
          },
          {},
        ],
        LastRequestTime: TIME,
      },
    },
  ],
  [
    () => webService.getLoadingUnitsByStatusValue('', ['46'], undefined, { from: time, to: time }, ['1']),
    'LoadingUnit/json/GetLoadingUnitsByStatusValue',
    {
      ReqData: {
        BranchNos: ['46'],
        Period: { From: TIME, To: TIME },
        StatusValues: [{ DateTime: expect.any(String), Checkpoint: 'INVENTORY_HUB', Value: '1' }],
      },
    },
  ],
  [
    () => webService.getMiscItemMasterData({ includeDeleted: true }),
    'MasterData/json/GetMiscItems',
    { Reqdata: { IncludeDeleted: true, IncludeInactive: false } },
  ],
  [
    () => webService.getGatesFromHost('LOAD', { interface: 'OrderManagementProcessing' }),
    'GroupageServiceProcessing/json/GetGates',
    { Reqdata: { ProcessingType: 'LOAD' } },
  ],
  [
    () => webService.getCurrentVehicleInfos({ vehicleNo: 'V1' }),
    'MasterData/json/GetCurrentVehicleInfos',
    {
      Reqdata: {
        IncludeGeoPosition: false,
        IncludeOperationalSafetyUsername: false,
        Vehicle: { No: 'V1', Group: 'TRUCK' },
      },
    },
  ],
  [
    () => webService.getVehiclesInProximity(null, 500, 1440),
    'GeoData/json/VehiclesInProximity',
    { Reqdata: { Latitude: 0, Longitude: 0, Radius: 500, MaxAgeOfGeoPositionMin: 1440 } },
  ],
  [
    () => webService.getMessengerDataForSenderType('U1', registration, ['driver'], true),
    'Messenger/json/GetInboxAndOutboxTextMessage',
    {
      Reqdata: {
        BitOperator: 'BIT_AND',
        Operator: 'EQUALS_OR_ASSIGN',
        Flags: ['NEW'],
        ResultFlags: ['NEW'],
        RequestedMessages: ['OUTGOING'],
        Drivers: [{ No: 'D1' }],
      },
    },
  ],
];

// The rows run one after another within a single test, so the first mismatch ends the loop and
// later rows are not reached.
test('requests contain only values that are set, in the form of their operation', async () => {
  for (const [call, operation, expected] of requests) {
    const { asked, body } = await askBackend(call, operation);
    // `toEqual` fails on an additional key with a value, which is how a field that should have
    // been left out is noticed. Comparing the operation together with the body makes a failure
    // show which row it belongs to.
    expect([asked, body]).toEqual([operation, expected]);
  }
});

/**
 * `what` completes the test name. Some rows depend on a conversion: PT12H30M is read as 12.5
 * hours, a mileage of 0 is kept, and the `SortId` values 3, 1, 2 lead to R1, R2, R3. A latitude of
 * 0 counts as unknown, so that position is null. The null among the read receipts throws when it
 * is destructured; `readSafely` skips that entry, and the receipt with handle 7 is still read.
 */
const answers: [
  what: string,
  call: () => Promise<unknown>,
  operation: string,
  answer: object,
  expected: unknown,
][] = [
  [
    'an answer without changes',
    () => webService.getUserMasterData({ lastRequestTime: time }),
    'MasterData/json/GetUsers',
    { ResponseData: { StatusName: 'OK', ServerData: { DateTime: TIME } } },
    { content: [], requestTime: time },
  ],
  [
    'templates from both forms of the answer',
    () => webService.getRepOrdersMasterData(),
    'OrderData/json/GetRepOrders',
    { Response: { RepOrders: [{ Description: 'R' }] } },
    { content: [{ Description: 'R' }] },
  ],
  [
    'packings, and the reasons of differences in their order',
    () => webService.getPackingMasterData(),
    'MasterData/json/GetQorPackingMasterData',
    {
      Result: {
        Packings: [{ No: 'EUR', Icon: 'AAAA', DispatcherAddrIds: [' 7 '], UseInRetoure: true, Branch: '46' }],
        DifferenceReasons: [3, 1, 2].map((SortId) => ({ No: `R${SortId}`, SortId })),
        StatusList: [],
      },
    },
    {
      content: [
        {
          id: 'EUR',
          icon: 'data:image/png;base64,AAAA',
          dispatcherAddrIds: ['7'],
          flags: { packing: true, empties: false },
          filter: [{ branch: '46' }],
        },
        { differenceReasonCodes: ['R1', 'R2', 'R3'] },
      ],
    },
  ],
  [
    'geofences of the depots that have one',
    () => webService.getDepotAddressMasterData(),
    'MasterData/json/GetAddressesByBranchAndType',
    {
      Result: { Adresses: [{ AddrId: '1' }, { Geofence: { Name: 'Yard' } }, { GeoFence: { Name: 'Hall' } }] },
    },
    { content: [{ name: 'Yard' }, { name: 'Hall' }] },
  ],
  [
    'customers, sorted by name',
    () => webService.getCustomerMasterData(),
    'MasterData/json/GetCustomerMasterData',
    { Result: [{ Name1: 'b' }, {}, { Name1: 'a' }] },
    { customers: [{ name1: '' }, { name1: 'a' }, { name1: 'b' }] },
  ],
  [
    'a vehicle with incomplete data',
    () => webService.getCurrentVehicleInfos({ vehicleNo: 'V1' }),
    'MasterData/json/GetCurrentVehicleInfos',
    { Result: { VehicleNo: 'V1', Mileage: 0, OperatingHours: 'PT12H30M' } },
    { mileage: 0, operatingHours: 12.5, operationalSafety: { value: '' } },
  ],
  [
    'the first of several statuses',
    () => webService.getLastVehicleStatus(['V1', 'V2']),
    'VehicleStatus/json/GetLastVehicleStatus',
    { Result: [{ Value: '1', AddInfo: { Vehicle: { No: 'V1' } } }, { Value: '2' }] },
    { vehicleNo: 'V1', statusValue: '1', statusText: '' },
  ],
  [
    'an access point with an unknown position',
    () => webService.getGeoPositionByAccessPoint('M'),
    'GeoData/json/GetAccessPointGeoPosition',
    { Result: { Latitude: 0, Longitude: 8 } },
    null,
  ],
  [
    'a coupled trailer',
    () => webService.getLastCoupleState('V1'),
    'DeviceCombinationRecognition/json/GetLastCoupleStateOfVehicle',
    { Response: { CoupleState: { VehicleNo1: 'V1', VehicleNo2: 'T1', LoadingUnitNo2: 'L2' } } },
    { vehicleNo: 'V1', trailerNo: 'T1', toTime: '', conflicts: [], loadingUnit2: { loadingUnitNo: 'L2' } },
  ],
  [
    'messages and read receipts, except for empty ones',
    () => webService.getMessengerDataForSenderType('U1', registration, []),
    'Messenger/json/GetInboxAndOutboxTextMessage',
    {
      Response: {
        TextMessages: [{ MessageId: 'M2', MessageData: null }, { MessageId: 'M1' }],
        TextMessageStatusToBeSynchronized: [
          null,
          { HandleId: 7, MessageId: 'M0', Status: { DateTime: TIME, Origin: { User: 'eva' } } },
        ],
      },
    },
    {
      messages: [{ messageId: 'M1' }],
      metaSync: [{ handleId: 7, messageId: 'M0', user: 'eva', dateTime: TIME }],
    },
  ],
];

test.each(answers)('the app reads %s', async (_what, call, operation, answer, expected) => {
  // `toMatchObject` lets the result have more fields than the row names, so rows list just what
  // matters to them. Arrays must still agree in length, which proves that skipped entries are
  // really gone.
  expect((await askBackend(call, operation, answer)).result).toMatchObject(expected as object);
});

test('addresses are requested by type, each with the time of its last request', async () => {
  const operation = 'MasterData/json/GetAddressesByBranchAndType';
  const backend = await startTestBackend({
    // The answer echoes the requested type as the address id, so a result filed under the wrong
    // type would be visible. A request without a type gets "any".
    [operation]: ({ parameters }) => ({
      Result: { Adresses: [{ AddrId: parameters.Reqdata.AddressType ?? 'any' }] },
    }),
  });
  // Types and times are paired by index: HUB has null and is sent without a time, DEPOT is sent
  // with `TIME`.
  const found = await webService.requestAddressesByBranchAndType('46', ['HUB', 'DEPOT'], [null, TIME]);
  expect(found).toMatchObject({
    HUB: { addresses: [{ addrId: 'HUB' }] },
    DEPOT: { addresses: [{ addrId: 'DEPOT' }] },
  });
  // Has to be collected before the call without types below, which sends a further request.
  const sentTimes = backend.requests.map(({ parameters }) => parameters.Reqdata.LastRequestTime);
  // Sorting makes the check independent of the order in which the two requests arrive, as `sort`
  // puts undefined last.
  expect(sentTimes.sort()).toEqual([TIME, undefined]);
  // Without types there is a single request, and its addresses are filed under "all".
  expect(await webService.requestAddressesByBranchAndType()).toMatchObject({
    all: { addresses: [{ addrId: 'any' }] },
  });
});

test('in training mode, samples replace the answers of the back-end', async () => {
  // Started without prepared answers, just to record whether anything is requested.
  const backend = await startTestBackend();
  webService.setTrainingMode(true);
  // Kept in a variable because the method writes the default checkpoint into the object it is
  // given. It does so before it looks at training mode, so the value is there even when samples
  // are returned.
  const options: { checkpoint?: string } = {};
  expect(await webService.getStatusMasterData(options)).toMatchObject({
    GROUPAGE_SERVICE_LOAD: { UNIT: { status: { 2: { flags: { image: { acquire: 'mandatory' } } } } } },
  });
  expect(options.checkpoint).toBe('GROUPAGE_SERVICE_LOAD');
  expect(await webService.getGatesFromHost('LOAD')).toHaveLength(2);
  expect(await webService.getDirectHostEndpoints()).toHaveLength(2);
  expect(await webService.getVehicleCheckDamageReport('V1')).toEqual({});
  expect(await webService.getLastCoupleState('V1')).toEqual(new CoupleState());
  // Must stay last, so that it covers all calls above.
  expect(backend.requests).toEqual([]);
});

test('the settings of the checkpoint select the service from which statuses are read', async () => {
  const processingProcess = { LOAD: { interface: 'DirectHostInterface' } };
  // The service name is looked up during the call, under `processingProcess.LOAD.interface`, so
  // the setting has to be in place first. "DirectHostInterface" then leads to the path
  // `GroupageServiceDirectHost`.
  Container.get(MdSettings).setTemporarySettings({ processingProcess });
  const operation = 'GroupageServiceDirectHost/json/GetQorEStatusMasterData';
  const { result } = await askBackend(
    () => webService.getStatusMasterData({ checkpoint: 'LOAD' }),
    operation,
    {
      Response: { StatusMasterData: { LOAD: {} } },
    },
  );
  expect(result).toEqual({ LOAD: {} });
});

test('the damages that a vehicle check has found are available for the next one', async () => {
  await startTestBackend();
  const check = new VehicleCheckResult();
  // The cast lets a plain object stand for the reason code. The report returns it as `Code` within
  // `ReasonCodeList`.
  const tyre = make(VehicleCheckStatus, { value: 'TYRE', reasonCode: [{ code: 'CUT' }] as never });
  check.createNewVehicleType('truck').status.push(tyre);
  // The check has to be complete and the task finished before the report is read. The damages are
  // then found by the vehicle number of the registration, V1.
  await SetVehicleCheckResultTask.create(check, registration).execute();
  expect(await webService.getVehicleCheckDamageReport('V1')).toMatchObject({
    DamageStatusReport: { V1: [{ Value: 'TYRE', AddInfo: { ReasonCodeList: [{ Code: 'CUT' }] } }] },
    LastVehicleCheck: { V1: { DateTime: check.datetime.toISOString() } },
  });
  // The method takes a list of vehicle numbers as well as a single one.
  expect(await webService.getVehicleCheckDamageReport(['V2'])).toMatchObject({ LastVehicleCheck: {} });
});
