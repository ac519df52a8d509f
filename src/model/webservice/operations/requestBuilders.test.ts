/*
 * Builds request bodies and their parts from small records and compares them with the plain form
 * that asSent returns, in which times are texts. One web service and one registration are shared
 * by the tests, so a test that replaces the clock or the translation puts it back before it ends.
 * Parts that need a single comparison are rows of a table that one parameterised test runs, while
 * bodies that need several steps have tests of their own. Where toEqual compares, an additional
 * member with a defined value fails the test; where toMatchObject compares, it passes unnoticed.
 */
import { expect, test, vi } from 'vitest';
import { moment } from '../../../core/date';
import { Address } from '../../data/address';
import { ComObject } from '../../data/comObject';
import { Fueling } from '../../data/fueling';
import { GeoPosition } from '../../data/geoPosition';
import { Image } from '../../data/image';
import { LoadingUnit } from '../../data/loadingUnit';
import { LoadingUnitSet } from '../../data/loadingUnitSet';
import { MiscItem } from '../../data/miscItem';
import { Packing } from '../../data/packing';
import { PackingStatus } from '../../data/packingStatus';
import { Payment } from '../../data/payment';
import { ReceiverRouting } from '../../data/receiverRouting';
import { Registration } from '../../data/registrationRecord';
import { Vehicle } from '../../data/vehicle';
import type { Activity } from '../requests/activityRequest';
import { hostOrigin } from '../requests/hostOrigin';
import { asSent, createWebService, make } from '../testing/requestTools';

/**
 * Serves both as input, through moment(TIME), and as expected text, so a time has to come out in
 * UTC with milliseconds to match.
 */
const TIME = '2024-05-17T08:30:00.000Z';
const webService = createWebService();
const registration = make(Registration, { deviceId: '4711' });
/**
 * The origin expected for the shared registration. Tests spread it and add what a fuller
 * registration contributes, such as VehicleId.
 */
const Origin = { DeviceId: '4711', System: 'QORE' };
/**
 * What a position without data looks like in a request: the start of the epoch, zero coordinates
 * and the quality INVALID. It is sent in this form instead of being left out.
 */
const nowhere = { DateTime: '1970-01-01T00:00:00.000Z', Quality: 'INVALID', Latitude: 0, Longitude: 0 };

// Covers the three outcomes of acting for a hub. With the flag, a device without a comObj sends
// that of the hub and the label 'Hub'. Without the flag it sends no ComObj and its own label. A
// device with its own comObj keeps it, but still sends the label of the hub.
test('a device without an addressee sends the one of its hub, and the label of the hub', () => {
  const { serializer } = webService;
  const hubComObj = new ComObject({ branch: '46', label: 'Hub' });
  const atHub = make(Registration, { deviceId: '4711', label: 'Own', hubComObj });
  const onTour = make(Registration, { ...atHub, comObj: new ComObject({ tourNo: 'T' }) });
  // Calls hostOrigin directly, because the web service would take actsForHub from its settings,
  // whereas here both values are needed side by side.
  const originOf = (record: Registration, actsForHub: boolean) =>
    asSent(hostOrigin(record, { serializer, actsForHub }));
  // The ComId is a letter for the kind of addressee followed by its value: branch 46 gives B46,
  // and the tour T below gives TT.
  const hub = { ComId: 'B46', Branch: '46', Label: 'Hub', Active: false };
  expect(originOf(atHub, true)).toEqual({ ...Origin, ComObj: hub, Label: 'Hub' });
  expect(originOf(atHub, false)).toEqual({ ...Origin, Label: 'Own' });
  expect(originOf(onTour, true)).toMatchObject({ ComObj: { ComId: 'TT' }, Label: 'Hub' });
});

// A mileage of 0 counts as no mileage, and a vehicle without a number gives null even with a
// mileage of 5. A duration of zero operating hours does count as a value and is written as P0D.
// The third argument marks a trailer, which is sent with its number alone.
test('a vehicle without mileage or consumption is not sent, but a trailer always is', () => {
  const vehicle = make(Vehicle, { vehicleNo: '12' });
  // Can be called without its web service, unlike the function for the reasons of missing
  // packings, which a later test has to bind.
  const movement = webService._genWebServiceVehicleMovementObject;
  expect(movement({ mileage: 0 }, vehicle)).toBeNull();
  expect(movement({ mileage: 5 }, new Vehicle())).toBeNull();
  expect(movement({}, vehicle, true)).toEqual({ Group: 'TRAILER', No: '12' });
  expect(movement({ operatingHours: moment.duration(0) }, vehicle)).toEqual({
    No: '12',
    OperatingHours: 'P0D',
  });
  // This registration has neither a device id nor a vehicle, so System is the only defined member
  // left. The number of the trailer does not become a VehicleId.
  const trailerOnly = make(Registration, { trailer: vehicle });
  expect(webService._genWebServiceOriginObject(trailerOnly, true)).toEqual({ System: 'QORE' });
});

/**
 * The members come last, so a row can replace the default id or the empty list of differences.
 */
const packing = (members: Partial<Packing>) =>
  make(Packing, { packingId: 'EUR', differenceList: [], ...members });
/**
 * An empty statusCode stands for pieces counted without a status. In the first row, two returned
 * pieces are split into counted(1, 'OK') and counted(1), which gives two entries with Return 1,
 * and just the first of them has a Status.
 */
const counted = (countOfStatus: number, statusCode = '') =>
  make(PackingStatus, { countOfStatus, statusCode, datetime: moment(TIME) });

/**
 * Each row holds the end of the test's name, a function and the expected result. The function
 * delays the call until the test runs, so an error fails that row and not the loading of the
 * table. The rows also fix how gaps are written: a decimal of 0 is kept, the text '12,5' becomes
 * 12.5 for a decimal but stays a text for the type text, and 'long' leaves just the key.
 */
const lists: [what: string, written: () => unknown, expected: unknown][] = [
  [
    'an entry for each status of packings that were counted by status',
    () =>
      webService._extractPackingList([packing({ return: 2, statusList: [counted(1, 'OK'), counted(1)] })]),
    [
      { Id: 'EUR', Return: 1, Deliver: 0, Status: { Value: 'OK', DateTime: TIME }, DifferenceList: [] },
      { Id: 'EUR', Return: 1, Deliver: 0 },
    ],
  ],
  [
    'a single entry for packings that were not counted by status',
    () => webService._extractPackingList([packing({ deliver: 3 }), packing({ statusList: [counted(1)] })]),
    [{ Id: 'EUR', Deliver: 3, Return: 0 }],
  ],
  [
    'only the number of returned packings in the short form',
    () => webService._extractPackingList([packing({ return: 2 })], true),
    [{ Id: 'EUR', Return: 2 }],
  ],
  [
    'payments with null for unknown times',
    () => webService._extractPaymentList([make(Payment, { value: 5, invoiceNo: 'I' })]),
    [{ RecType: '', Value: 5, Currency: '', InvoiceNo: 'I', InvoiceDate: null, DateTime: null }],
  ],
  [
    'appointments with a time, with periods, and with neither',
    () =>
      webService._extractAppointmentList([
        { category: 'C', checkpoint: 'P', dateTime: moment(TIME), recType: 'FIX' },
        { category: 'C', checkpoint: 'P', period: [{ dateTime1: moment(TIME), dateTime2: null }] },
        { category: 'C', checkpoint: 'P' },
      ]),
    [
      {
        Item: {
          $type:
            'MOX.ZEL3.Server.EnhancedXmlInterface.Schema.AppointmentSimpleType, MOX.ZEL3.Server.EnhancedXmlInterface',
          RecType: 'FIX',
          DateTime: TIME,
        },
      },
      { Item: { AppointmentPeriodElement: [{ DateTime1: TIME }] } },
      { Category: 'C', Checkpoint: 'P' },
    ],
  ],
  [
    'only the key of a pair without a value, and no pair without a type',
    () =>
      webService._extractKeyValuePairs({
        weight: { type: 'decimal', value: 0 },
        a: { type: 'string' },
        b: null,
      }),
    [{ Key: 'weight', Decimal: 0 }, { Key: 'a' }],
  ],
  [
    'numbers that earlier versions of the app have stored as texts',
    () =>
      webService._extractKeyValuePairs({
        weight: { type: 'decimal', value: '12,5' },
        length: { type: 'decimal', value: 'long' },
        note: { type: 'text', value: '12,5' },
      }),
    [{ Key: 'weight', Decimal: 12.5 }, { Key: 'length' }, { Key: 'note', Text: '12,5' }],
  ],
  [
    'a fuelling without the number of the card that paid it',
    () =>
      webService._genWebServiceFuelingObject(
        make(Fueling, {
          paymentCardNo: '1234',
          billPosition: [
            { typeOfFuel: '', costValue: 9, costCurrency: 'EUR', quantity: 5, fullRefueling: false },
          ],
          itemList: [
            { name: 'Oil', quantity: 1, costs: { value: 3, currency: 'EUR' } },
            { name: 'Air', quantity: 1, costs: { value: 0, currency: 'EUR' } },
          ],
        }),
      ),
    {
      ...{ ReceiptNo: '', PaymentCardNo: '', FillingStation: '', OwnFillingStation: false },
      FuelDataList: [{ Costs: { Value: 9, Currency: 'EUR' }, Quantity: 5, FullRefueling: false }],
      ItemList: [{ Name: 'Oil', Quantity: 1, Costs: { Value: 3, Currency: 'EUR' } }],
    },
  ],
  ['null for an empty routing', () => webService._extractReceiverRouting(new ReceiverRouting()), null],
];

// Both sides are wrapped in an object so that one matcher can compare lists, objects and the null
// of the empty routing. Members that a row doesn't list are not checked, but a list must have the
// expected length.
test.each(lists)('a request contains %s', (_what, written, expected) => {
  expect({ written: asSent(written()) }).toMatchObject({ written: expected });
});

// Covers the three sources of a reason in their order: a translation, the text that was entered,
// and finally the first key.
test('reasons for missing packings are sent in the language of the back-end, or as they were entered', () => {
  // Has a text under the second of the two keys that are looked up, so finding it proves that the
  // search goes on after the first key fails.
  const texts: Record<string, string> = { 'jobPackingDifference.reason.LOST': 'Verloren' };
  // Like the real lookup is expected to do, the mock returns the key itself when it has no text.
  // It knows the text for 'de' alone, so 'Verloren' also proves that the language for the back-end
  // was passed on.
  const translate = vi
    .spyOn(webService.languageModule, 'translate')
    .mockImplementation((key, options) => (options?.lng === 'de' && texts[key]) || key);
  // The function reads its settings and translations through this, so it must be bound before it
  // is called on its own.
  const reasonOf = webService._getMigrationDifferenceReasonText.bind(webService);
  expect(['LOST', 'X'].map((code) => reasonOf(code, 'typed'))).toEqual(['Verloren', 'typed']);
  expect(reasonOf('X', '')).toBe('PackingDifferenceReason.X');
  // The web service is shared, so the mock would otherwise answer the translations of later tests
  // too.
  translate.mockRestore();
});

// Uses three units: one without an address, one with nearly everything filled in, and one whose
// own address is also that of its owner.
test('loading units are sent with their location and their owner', () => {
  // The request is expected to contain just the part of the content after the comma, without the
  // prefix of the data URL.
  const photo = make(Image, { id: 'I', datetime: moment(TIME), content: 'data:image/png;base64,UE5H' });
  const address = make(Address, { id: 'A' });
  const units = new LoadingUnitSet();
  const dateTime = moment(TIME);
  units.loadingUnits([
    make(LoadingUnit, { equipmentId: 'WB7', truckType: 'SWAP', currentStatus: 'FULL', dateTime }),
    make(LoadingUnit, {
      ...{
        dateTime,
        addrId: 'L',
        parkingPosition: '3',
        swapBodyPosition: 'FRONT',
        remark: 'R',
        infoText: 'T',
      },
      ...{ action: 'MOVE', resetKeyValuePairs: true, taskIdsPro: ['P1'], images: [photo] },
      owner: { branch: '46', addr: new Address() },
      keyValuePairs: { a: { type: 'int', value: 1 } },
    }),
    make(LoadingUnit, { dateTime, addr: address, owner: { branch: '46', addr: address } }),
  ]);
  const { Reqdata } = asSent(webService._genSetLoadingUnitStatusData(units, registration));
  // The list keeps the order in which the units were added, which this destructuring relies on.
  const [unlocated, full, owned] = Reqdata.LoadingUnitElementList;
  // Without an address, the location still contains the empty position, and the checkpoint is
  // INVENTORY_HUB. Owner, images and the other optional parts are missing altogether.
  expect(unlocated).toEqual({
    No: 'WB7',
    Type: 'SWAP',
    StatusElement: {
      Value: 'FULL',
      DateTime: TIME,
      Checkpoint: 'INVENTORY_HUB',
      AddInfo: { Origin, Location: { Address: { Geoposition: nowhere } } },
    },
  });
  // The owner's address is empty here, so the owner is identified by the branch. The addrId 'L'
  // becomes the id of the location's address, and infoText becomes the No of an info text.
  expect(full.StatusElement.AddInfo).toEqual({
    Origin,
    Remark: 'R',
    Owner: { Branch: '46' },
    ProcessElementList: [{ TaskId: 'P1' }],
    Location: { Address: { Id: 'L', Geoposition: nowhere }, ParkingPosition: '3' },
    Action: { Value: 'MOVE' },
    InfoTextElementList: [{ No: 'T' }],
    ImageList: [
      { ImageId: 'I', SeriesId: '', DateTime: TIME, ContentType: 'DAMAGE', FileType: 'JPG', Content: 'UE5H' },
    ],
    Position: 'FRONT',
    KeyValuePairs: [{ Key: 'a', Int: 1 }],
    ResetKeyValuePairs: true,
  });
  // Here the owner's address has an id and is sent. This comparison doesn't say whether the branch
  // is sent beside it.
  expect(owned.StatusElement.AddInfo).toMatchObject({
    Owner: { Address: { Id: 'A' } },
    Location: { Address: { Id: 'A', Geoposition: nowhere } },
  });
});

test('the status of an item has the time at which its request is created', () => {
  // The item has no time of its own, so the clock is stopped to make the Timestamp predictable.
  vi.useFakeTimers({ now: new Date(TIME) });
  const item = make(MiscItem, {
    branch: '46',
    ident: 'K1',
    label: 'Key',
    itemType: 'KEY',
    currentStatus: 'OUT',
  });
  const body = webService._genSetMiscItemStatusData([item], registration);
  // The time is already in the body at this point. Restoring the clock before the comparison keeps
  // a failed expectation from leaving it stopped for the next test.
  vi.useRealTimers();
  const MiscItemData = { Branch: '46', Ident: 'K1', Label: 'Key', Type: 'KEY' };
  expect(asSent(body)).toEqual({
    Reqdata: {
      ItemStatusList: [
        {
          AddInfo: { Origin },
          Item: { MiscItem: MiscItemData, Type: 'MISC_ITEM' },
          Text: '',
          Timestamp: TIME,
          Value: 'OUT',
        },
      ],
    },
  });
});

test('an activity is sent with its details and its tasks', () => {
  // Must be in place before a body is built, because the id is read anew for each request. It
  // reappears as UniqueNo.
  vi.spyOn(webService.device, 'getUniqueDeviceId').mockReturnValue('U1');
  // Builds a request for one activity, checks the members that all cases share, and returns the
  // details, so that the cases below compare just what differs.
  const activityInfo = (members: Partial<Activity>) => {
    const activity = { value: 'DRIVE', text: 'Driving', timestamp: TIME, registration, ...members };
    const { Reqdata } = asSent(webService._genSetActivityStatusData(activity));
    expect(Reqdata.Activities).toMatchObject([{ Value: 'DRIVE', Text: 'Driving', DateTime: TIME }]);
    return Reqdata.Activities[0].AddInfo;
  };
  // Zeros count as missing, so neither Vehicle nor Device is sent.
  expect(activityInfo({ mileage: 0, gpsTrackDistance: 0 })).toEqual({ Origin });
  const driven = make(Registration, { deviceId: '4711', vehicle: make(Vehicle, { vehicleNo: '12' }) });
  // Written as PT1H30M. The second entry of the list below has a duration that is not a number and
  // is dropped.
  const duration = moment.duration(90, 'minutes');
  const speeding = { startTime: moment(TIME), startMileage: 1, endTime: moment(TIME), endMileage: 2 };
  // An empty list of transactions is sent as an empty list, not left out. Of the anonymous data,
  // the values of listFromConfig become list elements, while the empty unknownToPackage leaves no
  // trace.
  expect(
    activityInfo({
      ...{ registration: driven, mileage: 5, gpsTrackDistance: 12.5, geoPos: new GeoPosition() },
      transactionIds: [],
      processIds: [{ taskRefId: 'T1', refId: 'R1' }],
      durationList: [
        { recType: 'REST', duration },
        { recType: 'BAD', duration: moment.duration(Number.NaN) },
      ],
      speedAboveThresholdList: [speeding],
      anonymous: { unknownToPackage: {}, listFromConfig: { K: { Key: 'K', value: 1 } } },
    }),
  ).toEqual({
    Origin: { ...Origin, VehicleId: '12' },
    Geoposition: nowhere,
    Vehicle: { No: '12', Mileage: 5 },
    Device: { No: '4711', UniqueNo: 'U1', Type: 'QORE', GpsTrackDistance: 12.5 },
    TransactionElementList: [],
    ProcessElementList: [{ RefId: 'R1', TaskId: 'T1', _TaskRefId: 'T1' }],
    DurationList: [{ RecType: 'REST', Value: 'PT1H30M' }],
    SpeedAboveThresholdList: [{ FromTime: TIME, FromMileage: 1, ToTime: TIME, ToMileage: 2 }],
    Anonymous: { AnonymousSchemaElementList: [{ Key: 'K', value: 1 }] },
  });
});
