/*
 * Tests web service operations for pictures, geofences, drivers, archives and sensors, from the
 * request body to the mapped result. Two tables cover the simple cases: answers checks what the
 * app reads from the development back-end, and requests checks which operation is called with
 * which body. The later tests prepare their own answers, settings or training data. All tests
 * share one web service and one settings object, so whatever a test switches has to be undone in
 * afterEach.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { moment } from '../../../core/date';
import { Container } from '../../../core/dependencyInjection';
import { ObjectFactory } from '../../../core/objectFactory';
import { WebServiceMapper } from '../../../core/objectMapper';
import { MdSettings } from '../../../masterData/mdSettings';
import { MdTrainingData } from '../../../masterData/mdTrainingData';
import { Address } from '../../data/address';
import { GeoPosition } from '../../data/geoPosition';
import { Image } from '../../data/image';
import { recordClasses } from '../../data/recordClasses';
import { Registration } from '../../data/registrationRecord';
import { mappings } from '../mapping';
import { askBackend } from '../testing/askBackend';
import { createWebService, make } from '../testing/requestTools';
import { startTestBackend } from '../testing/startTestBackend';

/**
 * Written with milliseconds and Z, exactly as toISOString writes it, so that times can be compared
 * as texts after a round trip.
 */
const TIME = '2024-05-17T08:30:00.000Z';
const time = moment(TIME);
const webService = createWebService();
Container.get(ObjectFactory).initialize([recordClasses]);
Container.get(WebServiceMapper).initialize([mappings]);
const settings = Container.get(MdSettings);
Container.get(MdTrainingData).initialize();
const registration = make(Registration, { deviceId: '4711' });
registration.driver.driverNo = 'D1';
const photo = make(Image, { id: 'I', datetime: time, content: 'data:image/jpeg;base64,QUJD' });
const here = new GeoPosition();
Object.assign(here.coord, { latitude: 51.34, longitude: 9.45, datetime: time });

// Restores what single tests change on the shared objects. Without it, training mode would go on
// replacing answers, and the EMULATOR type would go on replacing photos, in any test that follows.
afterEach(() => {
  webService.setTrainingMode(false);
  webService.app.type = 'VEHICLECHECK';
  settings.revertTemporarySettings();
  vi.restoreAllMocks();
});

/** Questions with the answers of the development back-end. */
const answers: [what: string, call: () => Promise<unknown>, expected: unknown][] = [
  [
    'pictures of a missing package',
    () => webService.unitSearch('T', 'P'),
    { resultCode: 'OK', imageList: [{ id: '1', contentType: 'UNITSEARCH', subject: 'LABEL' }, { id: '2' }] },
  ],
  ['pictures of a label', () => webService.imageSearch('uni', 'L', 'P'), { imageList: [{ id: '1' }] }],
  [
    'the free metres of a cargo area, with two lanes only',
    () => webService.analyzeCargoCapacity([photo], 'P', [{ hostTaskRefId: 'T1' }], 'Phone'),
    {
      images: [{ id: 'I', contentType: 'CARGO_AREA', subject: 'TAKE', content: photo.content }],
      loadingMeters: { dualLane: { midLeft: 4.8, midLeftFSP: 0, midWholeFSP: 7 }, guaranteedFSP: 6 },
    },
  ],
  [
    'the geofences of a vehicle',
    () => webService.getVehicleGeofenceMasterData('815'),
    { content: Array(5).fill({ type: 'CIRCLE', geoCoordinateList: [{}] }) },
  ],
  [
    'the geofence at a place',
    () => webService.getGeoFencesByGeoCoordinate(here),
    { content: [{ name: 'Farbenhaus Berger' }] },
  ],
  ['the address of a place', () => webService.requestLocalAddressFromGeoCoordinate(here), { city: 'Kassel' }],
  [
    'bookings of packings',
    () => webService.getPackingAccountTransactionsFromDevice(time, time, '1'),
    [{ amount: 8, packingNo: 'EP', proRefIdLabel: '4711' }],
  ],
  ['items of a driver', () => webService.getItemTransactions('1'), [{ item: { no: 'K7', type: 'KEY' } }]],
  [
    'the driving style of a driver',
    () => webService.getDrivingStyle('815', '1', { from: time, to: time }),
    { driverRank: 3, grades: { total: 8.1, brakeProfile: 0 } },
  ],
  [
    'a message from the dispatcher',
    () => webService.getMessengerDataForSenderType('U1', registration, ['device']),
    { messages: [{ messageId: 'N1', subject: 'Tor 3' }] },
  ],
  ['the recipients to whom a driver may write', () => webService.getMessengertMailingList(), ['Disposition']],
  [
    'when the driver has to show their licence',
    () => webService.getDriverLicenseCheckTask('1'),
    { severity: 'WARNING' },
  ],
  [
    'the owner of a licence',
    () => webService.driverLicenseCheck('N1', registration),
    { No: '1', DriverLicenseNfcSerial: 'N1' },
  ],
  ['comments', () => webService.getTachoArchiveComments(['C1']), { commentList: [{ hash: 'C1' }] }],
  [
    'comments on an instruction',
    () => webService.getTachoArchiveCommentsForItem('instruction', 'I1'),
    { commentList: [{ instructionHash: 'I1' }] },
  ],
  [
    'the people who have signed before',
    () => webService.getLastSigner(new Address()),
    [{ Name: 'Erika Muster' }],
  ],
];

// The rows hold functions, so that no request starts before the back-end runs. toMatchObject lets
// an answer have more fields than the row names, but lists must have the same length: the row with
// the ids 1 and 2 fails if a third picture arrives.
test.each(answers)('the app reads %s', async (_what, call, expected) => {
  await startTestBackend();
  expect(await call()).toMatchObject(expected as object);
});

/**
 * The values can be recognised in the requests below: 60 is the age in minutes, and READ is only
 * in the list for initial requests, which shows which of the two lists was used.
 */
const archiveSettings = {
  ageOfInstructions: 60,
  dataTypeIncludes: { instructions: true, comments: true },
  instructionReqTypes: ['LETTER'],
  timestampTypesForUpdate: ['NEW'],
  timestampTypesForInitialReq: ['NEW', 'READ'],
};

/**
 * The expected bodies are complete, so a row also shows what is left out: getDriveTimeForQorE
 * without a time sends only the card number, and an unknown kind of item sends an empty Reqdata.
 * For organizerTask, the id 17 is sent in AppointmentIds and the hash H is dropped.
 */
const requests: [call: () => Promise<unknown>, operation: string, body: unknown][] = [
  [
    () => webService.getDriveTime('CARD', 3, TIME),
    'DrivingTime/json/GetEstimatedDrivingTime',
    { DriverCardNo: 'CARD', Timestamp: TIME },
  ],
  [
    () => webService.getDriveTimeForQorE('CARD', 3),
    'Ddd/json/GetEstimatedDrivingTime',
    { Reqdata: { DriverCardNo: 'CARD' } },
  ],
  [
    () => webService.getVehicleGeofenceMasterData('815', { bitMask: 4, compareValue: 0 }),
    'GeoData/json/GetGeoFencesByVehicleNo',
    {
      Reqdata: {
        VehicleNo: '815',
        UsageFlagsFilter: { Bitmask: 4, BitOperator: 'BIT_AND', Operator: 'EQUALS_OR_ASSIGN', Value: 1 },
      },
    },
  ],
  [
    () => webService.getGeoFencesByGeoCoordinate(),
    'GeoData/json/GetGeoFencesByGeoCoordinate',
    { Reqdata: { GeoCoordinate: { Longitude: 0, Latitude: 0 } } },
  ],
  [
    () => webService.setGeoTrack([here], registration),
    'GeoData/json/SetGeoPosition',
    {
      Reqdata: {
        Origin: { DeviceId: '4711', DriverId: 'D1', System: 'QORE' },
        GeoPositionList: [{ DateTime: TIME, Quality: 'INVALID', Latitude: 51.34, Longitude: 9.45 }],
      },
    },
  ],
  [
    () => webService.getTachoArchiveCommentsForItem('organizerTask', 'H', '17'),
    'Ddd/json/GetCommentsForItem',
    { Reqdata: { AppointmentIds: ['17'] } },
  ],
  [
    () => webService.getTachoArchiveCommentsForItem('else', 'H'),
    'Ddd/json/GetCommentsForItem',
    { Reqdata: {} },
  ],
  [
    () => webService.getTemperatureData([{ No: '1' }], null, null, TIME),
    'MeasuringData/json/GetMeasuringData',
    { Reqdata: { GetOnlyCurrentValue: false, Vehicles: [{ No: '1' }], ToTime: TIME } },
  ],
  [() => webService.getMessengertMailingList(), 'Messenger/json/GetMailingList', {}],
];

test('requests contain only values that are set, in the form of their operation', async () => {
  for (const [call, operation, expected] of requests) {
    const { asked, body } = await askBackend(call, operation);
    // Compares the operation together with the body, so that a failure in this loop shows which
    // row it belongs to. Unlike toMatchObject, toEqual fails on a surplus field, unless its value
    // is undefined.
    expect([asked, body]).toEqual([operation, expected]);
  }
});

test('the settings select the entries of the tachograph archive, and all parts of the answer are joined', async () => {
  settings.setTemporarySettings({ tachoArchiveLog: { webservice: archiveSettings } });
  // Two entries with the same kinds of lists, to show that they are joined. The first task has two
  // appointments and the second none; the empty Events must not add a list to the result.
  const ArchiveLogEntries = [
    {
      Instructions: [{ Hash: 'I1' }],
      OrganizerTasks: [{ Hash: 'O1', Appointments: [{ Id: '17' }, { Id: '18' }] }],
    },
    { Instructions: [{ Hash: 'I2' }], OrganizerTasks: [{ Hash: 'O2' }], Events: [] },
  ];
  const read = (isUpdate: boolean, from?: string) =>
    askBackend(() => webService.getTachoArchiveLog(isUpdate, 'D1', from), 'GetTachoArchivLog', {
      Response: { ArchiveLogEntries },
    });
  const { result, body } = await read(true);
  expect(Object.keys(result ?? {})).toEqual(['instructionList', 'organizerTaskList']);
  expect(result?.instructionList?.map(({ hash }) => hash)).toEqual(['I1', 'I2']);
  // A task with appointments appears once, under the id of its first one, so O1 with 17 and 18
  // becomes 17. A task without appointments keeps its own hash.
  expect(result?.organizerTaskList?.map(({ hash }) => hash)).toEqual(['17', 'O2']);
  // diff cuts off fractions, so the few milliseconds since the request still give 60.
  expect(moment().diff(body.Reqdata.FromTime, 'minutes')).toBe(60);
  const { FromTime, ...Reqdata } = (await read(false, TIME)).body.Reqdata;
  expect(FromTime).toBe(TIME);
  expect(Reqdata).toMatchObject({
    DriverNos: ['D1'],
    InstructionRequestParameter: { Include: true, Types: ['LETTER'], TimestampTypes: ['NEW', 'READ'] },
    CommentRequestParameter: { Include: true },
  });
  expect(Reqdata).not.toHaveProperty('ToTime');
});

test('sensors are read with their values and alarms, and missing times are empty', async () => {
  const Sensors = [
    {
      Exceedings: [{ CurrentValue: { DecimalValue: 9 } }],
      MeasuringData: [{ Timestamp: TIME }, {}],
      Alarms: [{ AlarmId: 7 }],
    },
  ];
  const { result } = await askBackend(() => webService.getSensorAlarms([]), 'GetSensorAlarms', { Sensors });
  const [{ exceedingList, measuringDataList, alarmList }] = result;
  // The host sent no previous value, which becomes null, whereas a missing time becomes an empty
  // text.
  expect(exceedingList()).toMatchObject([{ currentValue: { decimalValue: 9 }, previousValue: null }]);
  // Only real times are converted; a missing one is passed through, so that the comparison tells
  // '' from null or undefined.
  expect(
    measuringDataList().map(({ timestamp }) => (timestamp ? timestamp.toISOString() : timestamp)),
  ).toEqual([TIME, '']);
  expect(alarmList?.()).toEqual([{ alarmId: 7, timestamp: '' }]);
});

test('a consignment note is returned as a PDF, or the log has the reason why there is none', async () => {
  const report = vi.spyOn(webService.reporting, 'report');
  const { result } = await askBackend(() => webService.getECMR('T'));
  expect(new TextDecoder().decode(result as Uint8Array)).toContain('%PDF');
  // Forgets the reports of the first request, so that the text found below must come from the
  // second one.
  report.mockClear();
  // The answer has both an error type and a PDF, to show that the error type decides.
  const answer = { Result: { ErrorType: 'NOT_FOUND', Pdf: 'QUJD' } };
  expect((await askBackend(() => webService.getECMR('T'), 'GetEcmrOfTask', answer)).result).toBeNull();
  const texts = report.mock.calls.map(([, , , , text]) => text);
  expect(texts).toContain('getECMR returns unexpected error type: NOT_FOUND');
});

test('a search without a result returns no pictures, and a simulated camera sends a recorded one', async () => {
  // The list has an entry although the code is not OK, to prove that such entries are dropped.
  const refused = { Result: { ResultCode: 'NOT_FOUND', ImageList: [{}] } };
  const search = () => webService.imageSearch('uni', 'L', 'P');
  expect((await askBackend(search, 'GetImages', refused)).result).toEqual({
    resultCode: 'NOT_FOUND',
    imageList: [],
  });
  // Stored in the form of a whole recorded request. Its picture differs from that of photo, so the
  // body below shows which of the two was sent.
  const recorded = { request: { params: { Reqdata: { Images: [{ Content: 'UkVD' }] } } } };
  const masterData = { trainingData: { trainingDataCargoCapacity: recorded } };
  settings.setTemporarySettings({ masterData });
  webService.app.type = 'EMULATOR';
  const analyze = () =>
    webService.analyzeCargoCapacity([photo], 'P', [], 'Phone', { depth: 1, height: 2, width: 3 });
  const { result, body } = await askBackend(analyze, 'Analyze', { Result: {} });
  expect(result).toBeUndefined();
  expect(body.Reqdata).toMatchObject({
    Images: [{ Content: 'UkVD' }],
    CargoArea: { depth: 1, height: 2, width: 3 },
  });
});

test('in training mode, samples replace the answers of the back-end', async () => {
  // Started although no call should reach it: its list of requests proves that at the end.
  const backend = await startTestBackend();
  webService.setTrainingMode(true);
  // The recorded card number X differs from the requested CARD, so the result shows that the
  // caller's card number replaces the recorded one.
  const classic = { data: { Result: { driving: 60, driver_card_no: 'X' } } };
  const value = { DecimalValue: 4, Timestamp: TIME };
  const chambers = { data: { Result: { Chamber: [{ Sensors: [{ MeasuringData: [value] }] }] } } };
  settings.setTemporarySettings({
    masterData: { trainingData: { trainingDataDriveTime: classic, trainingDataTemperature: chambers } },
  });
  expect(await webService.getDriveTimeForQorE('CARD', 3, TIME)).toEqual({
    OldEstimatedDrivingTime: {
      ...{ driving: 60, driver_card_no: 'CARD', end_time: TIME, change_time: TIME, current_activity: 3 },
    },
  });
  const [{ sensorList }] = await webService.getTemperatureData([]);
  const [{ timestamp }] = sensorList()[0].measuringDataList();
  // The recorded TIME lies in the past, so a difference of one minute shows that sample times are
  // moved close to now.
  expect(moment().diff(timestamp, 'minutes')).toBe(1);

  // The same question with a recording in the other form. The activity 3 is now expected as the
  // text DRIVING, where the form above keeps the number.
  const current = { Response: { EstimatedDrivingTime: { Driver: { CardNo: 'X' }, DrivingTimes: [1] } } };
  settings.setTemporarySettings({ masterData: { trainingData: { trainingDataDriveTimeForQorE: current } } });
  expect(await webService.getDriveTimeForQorE('CARD', 3, TIME)).toEqual({
    EstimatedDrivingTime: {
      Driver: { CardNo: 'CARD' },
      DrivingTimes: [1],
      Timestamp: TIME,
      TelematicTimestamp: TIME,
      CurrentActivity: 'DRIVING',
    },
  });
  const { imageList } = await webService.unitSearch('T', 'P');
  expect(imageList.map(({ content }) => content === webService.unitSearchImage)).toEqual([true, true]);
  expect(webService.unitSearchImage).toMatch(/^data:image\/jpeg;base64,[\w+/]+=*$/);
  // The development back-end answers rank 3 in the table above, so rank 2 shows that a sample was
  // used.
  expect(await webService.getDrivingStyle('1', '1', { from: time, to: time })).toMatchObject({
    driverRank: 2,
  });
  expect(await webService.getDriverLicenseCheckTask('1')).toBeUndefined();
  // Has to stay last, because it covers all calls above it.
  expect(backend.requests).toEqual([]);
});
