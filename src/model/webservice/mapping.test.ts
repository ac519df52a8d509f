/*
 * Checks the mapping rules with small records in the form of the back-end. Most tests map a record
 * into a new object of the app and look at its members. Where the app also sends the data, the
 * object goes back through the web service's serializer or extract methods, and the result is
 * compared with what was received. The mapper, the factory and the web service are set up once for
 * all tests, and the targets are created in each test, so no test depends on the records of
 * another.
 */
import { expect, test } from 'vitest';
import { Container } from '../../core/dependencyInjection';
import { ObjectFactory } from '../../core/objectFactory';
import { WebServiceMapper } from '../../core/objectMapper';
import { listOf } from '../../core/oneOrMore';
import { Address } from '../data/address';
import { AddressData } from '../data/addressData';
import { ComObject } from '../data/comObject';
import { Customer } from '../data/customer';
import { DrivingStyle } from '../data/drivingStyle';
import { LoadingUnit } from '../data/loadingUnit';
import { MessageSet } from '../data/messageSet';
import { MiscItem } from '../data/miscItem';
import { OpeningHours } from '../data/openingHours';
import { PackingAccountTransactionHost } from '../data/packingAccountTransactionHost';
import { PositionInfo } from '../data/positionInfo';
import { recordClasses } from '../data/recordClasses';
import { TachoArchiveComment } from '../data/tachoArchiveComment';
import { TachoArchiveOrganizerTask } from '../data/tachoArchiveOrganizerTask';
import { TachoArchiveViolation } from '../data/tachoArchiveViolation';
import { UnitPacking } from '../data/unitPacking';
import { mappings } from './mapping';
import { asSent, createWebService } from './testing/requestTools';

const webService = createWebService();
const factory = Container.get(ObjectFactory);
// Final steps create nested records by class name through this factory, so it needs the classes
// before the first record is mapped.
factory.initialize([recordClasses]);
const mapper = Container.get(WebServiceMapper);
mapper.initialize([mappings]);

test('mapping rules refer only to existing rules and classes', () => {
  // Collects every name that the factory must be able to create. A sub-mapping contributes its
  // class if its rule exists, and otherwise the name of the missing rule, which then shows up in
  // the list of failures. For example, `positionInfo` refers to the existing rule
  // `dangerousGoods`, so the class `DangerousGoods` is checked. Rules that are named only inside a
  // final step, such as `geoFence`, are not covered here.
  const parts = Object.values(mappings).flatMap((rule) => [
    ...listOf(rule.getObjects).map(({ objectName }) => objectName),
    ...listOf(rule.subMapping).map(({ objectName = 'Object', map }) => (mappings[map] ? objectName : map)),
  ]);
  expect(parts.filter((name) => !factory.createObject(name))).toEqual([]);
});

test('an address is sent to the back-end as it was received', () => {
  // The latitude 0 is deliberate input: a check for truthy values would lose it on the way in or
  // out.
  const host = {
    ...{ Id: 'A1', Name1: 'N1', Name2: 'N2', Name3: 'N3', Street: 'S', StreetNumber: '1a', City: 'Ulm' },
    ...{ Domicile: 'D', District: 'Di', Province: 'P', Postcode: '89', Country: 'DE', Infotext: 'I' },
    ...{ PhoneNo: '1', FaxNo: '2', MobileNo: '3', Email: 'e', ContactName: 'C', Matchcode: 'M', Type: 'T' },
    Geoposition: { Latitude: 0, Longitude: 8.5 },
  };
  // The geofence is kept out of `host` because it is only received. The comparison below would
  // fail if it were sent back with the address.
  const GeoFence = { Type: 'CIRCLE', Radius: 50, GeoCoordinateList: [{ Latitude: 1, Longitude: 2 }] };
  const address = mapper.map({ ...host, GeoFence }, new Address(), 'address');
  expect(asSent(webService.serializer.serialize(address, 'Address'))).toEqual(host);
  expect(address.valid).toBe(true);
  expect(address.geoFence).toMatchObject({ radius: 50, geoCoordinateList: [{ latitude: 1, longitude: 2 }] });
});

// Each row has the received record, the record to be sent and the expected validity. In the first
// row, the received id X gives way to B12_DD7, built from branch and device, and the number 12 is
// sent as text. In the second, the null branch leaves no trace in the id, and the hub is not sent.
// In the third, the storage point without a type is left out of both the id and the request.
test.each([
  [{ Branch: 12, DeviceId: 'D7', ComId: 'X' }, { ComId: 'B12_DD7', Branch: '12', DeviceId: 'D7' }, true],
  [{ Branch: null, DeviceId: 'D7', HubId: 'H' }, { ComId: 'DD7', DeviceId: 'D7' }, false],
  [
    { Tour: 'T', StorageArea: { No: '1', Type: 'HALL' }, StoragePoint: { No: '2' } },
    { ComId: 'TT_SAH#1', Tour: 'T', StorageArea: { No: '1', Type: 'HALL' } },
    true,
  ],
])('the id of an addressee is built from its parts: %j', (host, sent, valid) => {
  const comObj = mapper.map(host, new ComObject(), 'comObject');
  expect(comObj.valid).toBe(valid);
  expect(asSent(webService.serializer.serialize(comObj, 'ComObjectActive'))).toEqual({
    ...sent,
    Active: false,
  });
});

test('goods are received and sent with their values and pictures', () => {
  const image = { ImageId: 'I', SeriesId: 'S', DateTime: '2024-05-17T08:30:00.000Z', ContentType: 'DAMAGE' };
  // Each pair has its value in the member for its type. The decimal 0 is a real value and must
  // come back as such.
  const KeyValuePairs = [
    { Key: 'note', String: 'x' },
    { Key: 'weight', Decimal: 0 },
    { Key: 'photos', ImageList: [{ ...image, FileType: 'PNG', Content: 'UE5H' }] },
  ];
  const host = { Id: 'P', Weight: 0, Volume: 1.5, NumberOfPackaging: 2, Signum: 'S', KeyValuePairs };
  // The additional nulls stand before and after the real value of each pair, so the type must come
  // from the member that is filled, not from the first or last one present. The null length must
  // not appear in the request either.
  const position = mapper.map(
    {
      ...host,
      Length: null,
      KeyValuePairs: KeyValuePairs.map((pair) => ({ Bool: null, ...pair, Text: null })),
      DangerousGoodsList: [{ UNNo: '1203', AdditionalTextList: [{ Code: 'C' }] }],
    },
    new PositionInfo(),
    'positionInfo',
  );
  // The dangerous goods were received but are missing from `host`, so this also shows that they
  // are not sent.
  expect(asSent(webService._extractPosInfoList([position]))).toEqual([host]);
  expect(position.dangerousGoodsList).toMatchObject([{ unNumber: '1203', dangerousText: [{ code: 'C' }] }]);
});

// Each row identifies the account by a different kind of party, and each must survive the way in
// and out with its own member names.
test.each([
  { Customer: { CustomerNumber: '1' } },
  { Branch: '1' },
  { Driver: { No: '1' } },
  { Supplier: { Id: '1' } },
  { Subcontractor: { Id: '1' } },
  { Principal: { Id: '1', OrderCode: 'O' } },
])('the packing of a unit is booked from and to $0', (account) => {
  const host = { No: 'N', Name: 'Box', TransactionSourceAccount: account };
  const packing = mapper.map(
    { ...host, TransactionDestinationAccount: {} },
    new UnitPacking(),
    'unitPacking',
  );
  // An account without any party becomes null instead of an empty record, and the request then
  // omits it.
  expect(packing.destinationAccount).toBeNull();
  expect(asSent(webService._extractPackageInformationForUnit(packing))).toEqual(host);
});

test('opening hours are read as durations since midnight', () => {
  // Both notations are accepted, a time of day and an ISO 8601 duration. A missing time becomes
  // null, not midnight.
  const hours = mapper.map({ From1: '08:00:00', To1: 'PT12H' }, new OpeningHours(), 'openingHours');
  expect([hours.from1?.asHours(), hours.to1?.asHours(), hours.from2]).toEqual([8, 12, null]);
});

test('a message is added to the set once, with its status, sender and first recipient', () => {
  const set = new MessageSet('none');
  const host = {
    MessageId: 'M1',
    MessageData: {
      Subject: 'Ramp',
      DateTime: '2024-05-17T08:30:00Z',
      Sender: { User: 'u', UserData: { Name1: 'Ada', Name3: 'L.' }, ComObj: { Branch: '1' } },
      Origin: { VehicleId: '12' },
      CurrentRecipientStatus: { DateTime: '2024-05-17T09:00:00Z', SetFlagList: ['READ', 'TRANSMITTED'] },
      CurrentStatus: { DateTime: '2024-05-17T10:00:00Z', SetFlagList: ['DELETED'] },
      AttachmentList: [{ Name: 'a.pdf', ContentType: 'PDF', Data: 'QQ==' }],
      RecipientList: [
        { ItemElementName: 'DriverId', Item: 'D1' },
        { ItemElementName: 'VehicleId', Item: 'V1' },
      ],
    },
  };
  // The second message has the same id but almost no data. It must neither add an entry nor clear
  // what the first one has set.
  for (const message of [host, { ...host, MessageData: { CurrentStatus: {} } }])
    mapper.map(message, set, 'message');
  expect(set.messages).toHaveLength(1);
  const [message] = set.messages;
  // The name is joined from the filled parts only, so the missing `Name2` leaves no second space.
  // Only the first recipient counts, which is why the vehicle number stays empty although V1 is in
  // the list.
  expect(message).toMatchObject({
    subject: 'Ramp',
    sender: { user: 'Ada L.', comObj: { comId: 'B1' } },
    origin: { vehicle: { vehicleNo: '12' } },
    recipient: { driverNo: 'D1', vehicleNo: '' },
    currentStatus: { read: true, transmitted: true, received: false, deleted: false },
    attachmentList: [{ name: 'a.pdf' }],
  });
  // The status of the recipient outweighs the general one: the time is 09:00, not 10:00, and
  // DELETED has no effect above.
  expect(message.currentStatus.dateTime.toISOString()).toBe('2024-05-17T09:00:00.000Z');
});

test('a loading unit is read with its owner, its location and its last status', () => {
  const host = {
    No: 'WB7',
    Active: true,
    AddInfo: { Owner: { Branch: '46', Address: { Id: 'O' } } },
    KeyValuePairs: [{ Key: 'a', String: 'x' }],
    StatusElement: {
      Value: 'FULL',
      AddInfo: {
        Location: { ParkingPosition: '3', Address: { Id: 'L' } },
        SealElementList: [{ Id: 'S', Status: 'OK' }],
        TimerElementList: [{ ToTime: '2024-05-17T08:30:00Z' }],
        KeyValuePairs: [{ Key: 'b', Int: 0 }],
      },
    },
  };
  const unit = mapper.map(host, new LoadingUnit(), 'loadingUnit');
  // Both the unit and its status have an address and key-value pairs, which must not be mixed up:
  // O belongs to the owner and L to the location, while a comes from the unit and b from its
  // status. The integer 0 must be kept.
  expect(unit).toMatchObject({
    ...{ equipmentId: 'WB7', parkingPosition: '3', currentStatus: 'FULL', deleted: false },
    owner: { branch: '46', addr: { id: 'O', valid: true } },
    addr: { id: 'L' },
    sealList: [{ id: 'S', status: 'OK' }],
    keyValuePairs: { a: { type: 'string', value: 'x' } },
    addInfoKeyValuePairs: { b: { type: 'int', value: 0 } },
  });
  expect(unit.currentStatusValidTime?.toISOString()).toBe('2024-05-17T08:30:00.000Z');
});

// An end time outweighs the active flags, and a record without any flag counts as inactive. Both
// rules read the same rows.
test.each([
  [{ Active: true, IsActive: true }, false],
  [{ Active: true, IsActive: true, ToTime: '2024-05-17T08:30:00Z' }, true],
  [{}, true],
])('loading units and items are deleted if they have ended or are inactive: %j', (host, deleted) => {
  expect(mapper.map(host, new LoadingUnit(), 'loadingUnit').deleted).toBe(deleted);
  expect(mapper.map(host, new MiscItem(), 'miscItem').deleted).toBe(deleted);
});

test('an address combines its data as a customer, supplier and principal', () => {
  const address = mapper.map(
    {
      PostCode: '89',
      CustomerData: { LiftRequired: true, OrderCode: 'C', Remark1: 'R' },
      SupplierData: { LiftRequired: false },
      PrincipalData: { OrderCode: 'P' },
    },
    new AddressData(),
    'addressData',
  );
  // The three parts are merged, not simply written over each other. The supplier's false does not
  // undo the customer's true, the principal's order code P replaces C, and the remark stays
  // because no other part has one.
  expect(address).toMatchObject({ postcode: '89', liftRequired: true, orderCode: 'P', remark1: 'R' });
});

test('a booking has its accounts, and finds its tour and consignment in the references if necessary', () => {
  const booking = mapper.map(
    {
      SourceAccount: { Branch: { Id: '1', No: '46', Name: 'Ulm' }, PackingNo: 'EUR' },
      DestinationAccount: { Supplier: { Id: 'S' }, PackingNo: 'GIB' },
      AddInfo: {
        TourNo: 'T1',
        CustomReferences: [
          { Type: 'Process', Value: 'T2' },
          { Type: 'Job', Value: '' },
          { Type: 'Job', Value: 'J2' },
        ],
        Differences: [{ NumberOfDifferences: 2 }],
      },
    },
    new PackingAccountTransactionHost(),
    'packingAccountTransactionHost',
  );
  // The destination's packing GIB is used instead of EUR. The tour number T1 takes precedence over
  // the reference T2, whereas the consignment has no number of its own and comes from the
  // references, where the empty value is skipped in favour of J2. A difference without a reason
  // still gets one with empty texts.
  expect(booking).toMatchObject({
    ...{ packingNo: 'GIB', proRefIdLabel: 'T1', jobRefIdLabel: 'J2', signers: null },
    sourceAccount: { branch: { id: '1', no: '46', name: 'Ulm' } },
    destinationAccount: { supplier: { id: 'S' } },
    differences: [{ count: 2, reason: { code: '', text: '' } }],
  });
});

test('anonymous data are read into members of their own', () => {
  const KessanCustomerMasterData = { TourMasterDataList: [{ No: '1', StopType: 2 }] };
  // The wanted entry comes second, so it has to be found by its key and not by its position.
  const AnonymousSchemaElementList = [
    { Key: 'Other', Value: {} },
    { Key: 'KessanCustomerMasterData', Value: KessanCustomerMasterData },
  ];
  const host = { ZipCode: '89', Anonymous: { AnonymousSchemaElementList } };
  const tour = { no: '1', type: 'UNKNOWN', stopType: 2, boxAvailable: false };
  expect(mapper.map(host, new Customer(), 'customerMasterData')).toMatchObject({
    postcode: '89',
    tourMasterData: [tour],
  });
  const principals = { DataKessan: { PrincipalMasterData: [{ No: 'P' }] } };
  // The target is a plain object here, whose null is replaced by the list. The single `No` fills
  // both `id` and `no`.
  expect(mapper.map(principals, { data: null }, 'AnonymousMasterData.KESSAN_PRINCIPAL')).toEqual({
    data: [{ id: 'P', no: 'P', name: '', registeredReturnsOnly: false, signatureType: 'UNKNOWN' }],
  });
});

test('entries of the tachograph archive are read with their parts, and missing times are invalid dates', () => {
  const time = '2024-05-17T08:30:00.000Z';
  const host = { Hash: 'V', Timestamp: null, BeginTime: time, FineDriver: 80 };
  const violation = mapper.map(host, new TachoArchiveViolation(), 'tachoArchiveViolation');
  expect(violation).toMatchObject({ hash: 'V', fineDriver: 80, text: '' });
  // Callers can ask a missing time for `isValid()` without checking for null first.
  expect([violation.timestamp.isValid(), violation.beginTime.toISOString()]).toEqual([false, time]);
  const Appointments = [{ Id: '17' }, { Id: '18', Timestamps: { ErrorText: 'E', DoneTimestamp: time } }];
  const task = new TachoArchiveOrganizerTask();
  const [first, second] = mapper.map({ Appointments }, task, 'tachoArchiveOrganizerTask').appointmentList;
  // The first appointment has no `Timestamps` at all, yet it gets the nested record with an
  // invalid date and an empty text.
  expect([first.timestamps.doneTimestamp.isValid(), first.timestamps.errorText]).toEqual([false, '']);
  expect([second.timestamps.doneTimestamp.toISOString(), second.timestamps.errorText]).toEqual([time, 'E']);
  const comment = { DeletedTimestamp: time, Documents: [{ FileName: 'A', Timestamp: time }, {}] };
  const { deletedTime, documentList } = mapper.map(
    comment,
    new TachoArchiveComment(),
    'tachoArchiveComments',
  );
  expect(deletedTime.toISOString()).toBe(time);
  expect(documentList.map(({ timestamp }) => timestamp.isValid())).toEqual([true, false]);
});

test('a driving style can be read without grades, and with only one end of its period', () => {
  const host = { Consumption: 30, Period: { From: '2024-05-17T08:30:00.000Z' } };
  const { fuelConsumption, grades, period } = mapper.map(host, new DrivingStyle(), 'drivingStyle');
  expect([fuelConsumption, grades.total, period.from.isValid(), period.to.isValid()]).toEqual([
    30,
    0,
    true,
    false,
  ]);
  const rated = mapper.map({ Grades: { Stops: 8.3 } }, new DrivingStyle(), 'drivingStyle');
  // A grade that is not sent keeps its default of 0, even if others are present.
  expect(rated.grades).toMatchObject({ stops: 8.3, total: 0 });
});
