/*
 * Checks the requests that report statuses to the back-end, from the web service's entry point
 * down to single fields. reported builds a tour with given statuses, request sends it through the
 * service, and service picks the part with the element lists. Tests change the shared settings
 * temporarily, and these are reverted after each test, so the tests do not depend on their order.
 */
import { afterEach, expect, test } from 'vitest';
import { moment } from '../../../core/date';
import { Container } from '../../../core/dependencyInjection';
import { MdSettings } from '../../../masterData/mdSettings';
import { AddInfo } from '../../data/addInfo';
import { ComObject } from '../../data/comObject';
import { GeoPosition } from '../../data/geoPosition';
import { GeoCoord, GeoQuality } from '../../data/geoQuality';
import type { GroupageSet } from '../../data/groupage/groupageSet';
import { makeSet } from '../../data/groupage/testing/makeSet';
import { Image } from '../../data/image';
import { Registration } from '../../data/registrationRecord';
import type { ProcessingOptions } from '../processingOptions';
import { asSent, createWebService, make } from '../testing/requestTools';
import type { HostTasks } from './newTasks';

const webService = createWebService();
const settings = Container.get(MdSettings);
afterEach(() => settings.revertTemporarySettings());

const TIME = '2024-05-17T08:30:00.000Z';
const registration = make(Registration, { deviceId: '4711' });
/**
 * Expected form of the signer that the first test puts into its shared details.
 */
const Signer = { Name: 'Eva', Type: 'CUSTOMER' };
const Origin = { DeviceId: '4711', System: 'QORE' };

/** Returns a tour with a stop, a consignment and a package. The tasks in `statuses` have a status to be sent. */
function reported(statuses: Record<string, object>, shape = ['T1-S1', 'S1-J1', 'J1-U1']): GroupageSet {
  // Each entry of the shape names a parent and its child: "S1-J1" puts consignment J1 below stop
  // S1.
  const set = makeSet(shape);
  const ids = set.getIdMap();
  for (const [id, members] of Object.entries(statuses)) {
    // Ids are looked up at all levels in turn, so callers name a task without its level. An
    // unknown id would make the next line fail.
    const task = ids.pro[id] ?? ids.tra[id] ?? ids.job[id] ?? ids.uni[id]!;
    // The members come after the default time, so a test can override datetime as well.
    Object.assign(task.currentStatus, { datetime: moment(TIME), ...members });
  }
  return set;
}

/**
 * The processing has both a device id and a back-end id. The expectations use "H1", which shows
 * that the back-end id is preferred.
 */
const request = (sets: GroupageSet[], options?: ProcessingOptions, newTasks?: HostTasks) =>
  asSent(
    webService._genSetGroupageServiceStatusData(
      [{ processingRefId: 'P1', hostProcessingRefId: 'H1', status: sets, tasks: makeSet([]) }],
      newTasks,
      registration,
      options,
    ),
  );

/**
 * Works only for the form in which Reqdata is an array. The test of the interfaces calls request
 * directly because the other form is an object.
 */
const service = (...call: Parameters<typeof request>) => request(...call).Reqdata[0].GroupageService;

test('details that several statuses share are sent once, and other statuses have their own origin', () => {
  // The latitude is a parameter because a position with latitude 0 is expected to be left out, as
  // container B shows.
  const addInfo = (refId: string, latitude = 48.4) =>
    make(AddInfo, {
      refId,
      signerName: 'Eva',
      signerType: 'CUSTOMER',
      geoPos: make(GeoPosition, {
        coord: make(GeoCoord, { latitude, longitude: 10, datetimeScalar: moment(TIME).unix() }),
        quality: make(GeoQuality, { typeOfFix: 1 }),
      }),
    });
  // Id "A" occurs in both tours but must give only one container. "B" belongs to the package of
  // the second tour.
  const { ContainerElementList, JobElementList, UnitElementList } = service([
    reported({ J1: { value: 'C50', addInfo: addInfo('A') }, U1: { value: 'C50' } }),
    reported({ J1: { value: 'C55', addInfo: addInfo('A') }, U1: { value: 'C55', addInfo: addInfo('B', 0) } }),
  ]);
  expect(ContainerElementList.map(({ StatusAddInfo }: { StatusAddInfo: object }) => StatusAddInfo)).toEqual([
    {
      Geoposition: expect.objectContaining({ Latitude: 48.4 }),
      Signer,
      Origin,
      ContainerRefId: 'A',
    },
    { Signer, Origin, ContainerRefId: 'B' },
  ]);
  expect(JobElementList.map(({ Status }: { Status: object }) => Status)).toEqual(
    ['C50', 'C55'].map((Value) => ({ Value, DateTime: TIME, StatusAddInfo: { ContainerRefId: 'A' } })),
  );
  // The first package has no shared details, so it names its origin itself.
  expect(UnitElementList[0].Status.StatusAddInfo).toEqual({ Origin });
});

test('flags about scanning are sent with the task, all others with its status', () => {
  // KEYPAD_INPUT is deliberately set on a stop, where it is not a scan flag and has to stay with
  // the status.
  const set = reported({
    S1: {
      flagList: ['SCANNED', 'KEYPAD_INPUT'],
      image: [make(Image, { contentType: 'DAMAGE', content: 'data:image/jpeg;base64,QUJD' })],
    },
    J1: { weight: 0, volume: null },
    U1: { flagList: ['NEW', 'SCANNED'] },
  });
  // Set on the package itself, not on its status, because that is where ADHOC is read.
  set.uni()[0].target.flagList.push('ADHOC');
  const { TransactionElementList, JobElementList, UnitElementList } = service([set]);
  expect(TransactionElementList[0].Status).toMatchObject({
    StatusAddInfo: { FlagList: ['KEYPAD_INPUT', 'DAMAGE_IMAGE'] },
    AddInfoZel3: { FlagList: ['SCANNED'] },
  });
  // A weight of 0 is a value and is sent, whereas a volume of null is left out.
  expect(JobElementList[0].Status.AddInfoZel3).toEqual({ Weight: 0 });
  expect(UnitElementList[0].Status).toMatchObject({
    StatusAddInfo: { Origin },
    AddInfoZel3: { FlagList: ['ADHOC', 'NEW', 'SCANNED'] },
  });
});

test('statuses refer to new tasks of the same request by their mapping ids', () => {
  // T1 is missing from these lists, so its status has to use a task id. J1 is new, as its TaskId
  // is null.
  const newTasks = { ProcessElementList: [], TransactionElementList: [{ MappingId: 'S1', TaskId: 'H' }] };
  const lists = { JobElementList: [{ MappingId: 'J1', TaskId: null }], UnitElementList: [] };
  const statuses = service([reported({})], undefined, { ...newTasks, ...lists } as unknown as HostTasks);
  expect(statuses).toMatchObject({
    ProcessingId: 'H1',
    ProcessElementList: [{ MappingId: null, TaskId: 'T1', _ProTaskRefId: 'T1' }],
    JobElementList: [{ MappingId: 'J1' }],
  });
  // Needs a check of its own, because toMatchObject ignores additional members.
  expect(statuses.JobElementList[0]).not.toHaveProperty('TaskId');
});

test('a status whose value is in the settings confirms the freight of a tour', () => {
  // The second setting includes quotation marks as part of its value, so both spellings are
  // expected to match, each through its own setting.
  settings.setTemporarySettings({
    processConfirm: { proCfmStatus: 'CFM' },
    tourSignature: { proCfmStatus: "'CFM'" },
  });
  const notes = ['CFM', "'CFM'", 'ACP'].map(
    (value) => service([reported({ T1: { value } })]).ProcessElementList[0].Status.AddInfoZel3,
  );
  const note = { CartageNoteConfirmation: { ProcessingId: 'H1' } };
  // The third status matches neither setting. With no other field to send, AddInfoZel3 is missing
  // altogether.
  expect(notes).toEqual([note, note, undefined]);
});

test('the dates of a registration are sent separately if items are registered', () => {
  const dateList = ['REGISTRATION', 'PICKUP'].map((recType) => ({ recType, datetime: moment(TIME) }));
  // Builds a new tour for each call, so the second call sees the changed settings.
  const send = () => service([reported({ J1: { dateList } })]).JobElementList[0].Status;
  const [registered, pickup] = ['REGISTRATION', 'PICKUP'].map((RecType) => ({
    RecType,
    Date: TIME,
    Time: TIME,
  }));
  // Without registration of items both dates stay together, in their original order.
  expect(send().AddInfoZel3).toEqual({ DateList: [registered, pickup] });
  settings.setTemporarySettings({ newOnlineTaskId: { NEUTRAL: { alwaysRegisterItem: true } } });
  expect(send()).toMatchObject({
    AddInfoHost: { DateList: [registered] },
    AddInfoZel3: { DateList: [pickup] },
  });
});

test('each interface gets its own form of the request', () => {
  const sets = [reported({})];
  // A directHostId alone does not change the form. The interface has to be chosen too.
  expect(request(sets, { directHostId: 'X' }).Reqdata).toHaveLength(1);
  expect(request(sets, { interface: 'DirectHostInterface', directHostId: 'X' })).toEqual({
    Reqdata: { StatusData: [expect.anything()], DirectHostId: 'X' },
    RequestBasisData: {},
  });
});

const hub = new ComObject({ branch: '1' });
const own = new ComObject({ branch: '2' });

// The first row has a hub and an own addressee, so both places are sent. The second has no hub, so
// the storage place is missing. In the third, the addressee from the options takes the place of
// the registration and only the storage place remains.
test.each([
  [make(Registration, { hubComObj: hub, comObj: own }), {}, ['B1', 'B2']],
  [make(Registration, { comObj: own }), {}, [undefined, 'B2']],
  [make(Registration, {}), { diffTrackingComObj: asSent(hub) }, ['B1', undefined]],
])('tracked goods are sent with their new and their former place: %#', (origin, options, expected) => {
  const rule = { level: ['job', 'unit'], storageComObj: 'HubComObj', removalComObj: 'DeviceComObj' };
  const send = () => {
    const set = reported({ J1: { value: 'C50' } });
    // The processing brings its own registration, and the expected ids of the first two rows come
    // from it, not from the one passed to the service.
    const processing = { processingRefId: 'P1', registration: origin, status: [set], tasks: makeSet([]) };
    const { Reqdata } = asSent(
      webService._genSetGroupageServiceStatusData([processing], null, registration, options),
    );
    const { TransactionElementList, JobElementList } = Reqdata[0].GroupageService;
    // The rule names only consignments and packages, so the stop of the same tour must stay
    // without places.
    expect(TransactionElementList[0].Status.StatusAddInfo).not.toHaveProperty('StorageComObj');
    const { StorageComObj, RemovalComObj } = JobElementList[0].Status.StatusAddInfo;
    return [StorageComObj?.ComId, RemovalComObj?.ComId];
  };
  settings.setTemporarySettings({ tracking: { NEUTRAL: { nonMovement: rule } } });
  // A rule alone has no effect as long as tracking is not enabled.
  expect(send()).toEqual([undefined, undefined]);
  settings.setTemporarySettings({ tracking: { enable: true, NEUTRAL: { nonMovement: rule } } });
  expect(send()).toEqual(expected);
});
