/*
 * Checks the requests for tours and what becomes of the answers. The table `requests` compares the
 * operation and the whole body of each call, and a second table checks the limits of planning
 * periods against a fixed date. The remaining tests read a sample tour from a test back-end,
 * replace it with samples in training mode, and search with empty answers. They share one web
 * service, the settings and the clock, which are reset after each test.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { hostTours } from '../../../../backend/hostTours';
import { dayTour } from '../../../../backend/tours';
import { moment } from '../../../core/date';
import { Container } from '../../../core/dependencyInjection';
import { ObjectFactory } from '../../../core/objectFactory';
import { WebServiceMapper } from '../../../core/objectMapper';
import { MdSettings } from '../../../masterData/mdSettings';
import { MdTrainingData } from '../../../masterData/mdTrainingData';
import { ComObject } from '../../data/comObject';
import type { GroupageSet } from '../../data/groupage/groupageSet';
import { recordClasses } from '../../data/recordClasses';
import { Registration } from '../../data/registrationRecord';
import { mappings } from '../mapping';
import { askBackend } from '../testing/askBackend';
import { createWebService, make } from '../testing/requestTools';
import { startTestBackend } from '../testing/startTestBackend';

const webService = createWebService();
// Tests that read tours need the record classes, the mapping rules and the training data, so all
// three are set up before the first call.
Container.get(ObjectFactory).initialize([recordClasses]);
Container.get(WebServiceMapper).initialize([mappings]);
Container.get(MdTrainingData).initialize();
const settings = Container.get(MdSettings);
const branch = new ComObject({ branch: '12' });
const other = new ComObject({ branch: '46' });
const record = make(Registration, { deviceId: '4711', comObj: branch });
/**
 * Some operations take the registration itself and others just its record. Both lead to the same
 * device and branch here.
 */
const registration = { getDeviceId: () => record.deviceId, getRegistration: () => record };
/**
 * The day that requests are expected to name when they ask for planned tours, as with
 * `planningDate: true`.
 */
const tomorrow = moment().add(1, 'day').format('YYYY-MM-DD');

/**
 * Without `Active`, because some operations send the addressee without it. Rows for the others add
 * `Active: false`, and the exact comparison tells the two forms apart.
 */
const hostBranch = { ComId: 'B12', Branch: '12' };
const hostOther = { ComId: 'B46', Branch: '46' };
/**
 * Rows differ just in the bit mask: "OPEN" gives 1, "DONE" gives 4, and 0 stands for no given
 * states.
 */
const filter = (Bitmask = 0) => ({
  ...{ BitOperator: 'BIT_AND', Operator: 'EQUALS_OR_ASSIGN', Value: 0 },
  Bitmask,
});

// The tests change the shared service, the settings and the clock. Without this, samples, training
// mode or a fixed date would leak into the next test.
afterEach(() => {
  webService.setTrainingMode(false);
  settings.revertTemporarySettings();
  vi.useRealTimers();
});

/**
 * Single values are accepted where the back-end needs lists: 'LOAD' is expected as ['LOAD'] in the
 * first row.
 */
const requests: [operation: string, call: () => Promise<unknown>, body: object][] = [
  [
    'OrderData/json/GetGroupageServiceForDevice',
    () => webService.getGroupageData(true, '4711', 'LOAD', true, null, true),
    {
      ...{ DeviceId: '4711', DataPreload: true, UseProcessTourTransferActiveFlag: true },
      ...{ PlanningDate: tomorrow, IncludedCheckpoints: ['LOAD'] },
    },
  ],
  [
    'OrderManagementProcessing/json/GetGroupageServiceForDevice',
    () => {
      // The flag is sent even though it is false, and under another name than in the row above.
      // Requests for tours through this interface also ask for images.
      const options = { interface: 'OrderManagementProcessing', useProcessTransferActiveFlag: false };
      return webService.getGroupageData(false, '4711', ['LOAD'], false, options, true);
    },
    { DeviceId: '4711', DataPreload: false, UseProcessTransferActiveFlag: false, IncludeImages: true },
  ],
  [
    'OrderData/json/GetGroupageServiceForComObjByState',
    () => webService.getGroupageDataForComObjAndCheckpoint([], false, record),
    { ...filter(1076), ComObj: { ...hostBranch, Active: false } },
  ],
  [
    'OrderData/json/GetGroupageServiceForComObjByState',
    () => {
      // `requestComObj` takes precedence over the branch of the registration, so B46 is expected
      // and not B12. The states given here replace the mask 1076, which the row above expects when
      // there are no options.
      const options = { bitMaskForPreload: ['DONE'], requestComObj: other, planningDate: true };
      return webService.getGroupageDataForComObjAndCheckpoint('LOAD', true, record, options);
    },
    {
      ...filter(4),
      ComObj: { ...hostOther, Active: false },
      UseProcessTourTransferActiveFlag: true,
      IncludedCheckpoints: ['LOAD'],
      PlanningDate: tomorrow,
    },
  ],
  [
    'GroupageServiceProcessing/json/GetGroupageServiceForComObj',
    () => {
      // With a measuring point, the search goes to another service than the interface names. The
      // measuring point becomes the search string, and the addressee is sent empty.
      const options = { interface: 'OrderManagementProcessing', comObj: other, measuringPoint: 'M' };
      return webService.getGroupageDataForComObjAndCheckpoint(null, false, record, options);
    },
    { ComObj: {}, SearchString: 'M', Value: 0 },
  ],
  [
    'OrderData/json/GetCompleteProcessForUnitRefIdLabelAndComObj',
    () => webService.getGroupageDataForUnitRefIdLabelAndComObj('L', ['A', 'B'], record),
    { RefIdLabel: 'L', ComObj: { ...hostBranch, Active: false }, Checkpoint: 'A' },
  ],
  [
    'OrderData/json/GetGroupageServiceByRefIdLabelsAndState',
    () => webService.getGroupageServiceByRefIdLabelsAndState('pro', 'uni', 'L', 'LOAD'),
    {
      ...{ Level: 'PROCESS', CompleteLevel: 'UNIT', RefIdLabels: ['L'], GetOnlyOpenElements: true },
      ...{ RelevantCheckpoints: ['LOAD'], ...filter() },
    },
  ],
  [
    'GroupageServiceDirectHost/json/GetGroupageServiceByRefIdLabels',
    () => {
      // The direct host gets the state filter nested in `State`, whereas the row above has its
      // members directly in the request. It also gets the checkpoint a second time as a single
      // value.
      const options = { interface: 'DirectHostInterface', directHostId: 'D', bitMaskForPreload: ['OPEN'] };
      return webService.getGroupageServiceByRefIdLabelsAndState('job', 'uni', ['L'], 'LOAD', options);
    },
    {
      ...{ Level: 'JOB', CompleteLevel: 'UNIT', RefIdLabels: ['L'], GetOnlyOpenElements: true },
      ...{ RelevantCheckpoints: ['LOAD'], Checkpoint: 'LOAD', DirectHostId: 'D', State: filter(1) },
    },
  ],
  [
    'OrderData/json/GetGroupageServiceByRefIdLabels',
    () => {
      // An unknown interface leads to `OrderData`, but to the operation without "AndState" in its
      // name. `relevantCheckpoints` fills in for the missing checkpoint, and the id of the direct
      // host isn't sent.
      const options = { interface: 'Unknown', directHostId: 'D', relevantCheckpoints: 'A' };
      return webService.getGroupageServiceByRefIdLabelsAndState('uni', 'uni', 'L', null, options);
    },
    {
      ...{ Level: 'UNIT', CompleteLevel: 'UNIT', RefIdLabels: ['L'], GetOnlyOpenElements: true },
      ...{ RelevantCheckpoints: ['A'], State: filter() },
    },
  ],
  [
    'GroupageServiceProcessing/json/GetGroupageServiceByRefId',
    () => webService.getGroupageServiceByRefId('tra', 'R', 'LOAD', { directHostId: 'D' }),
    { RefId: 'R', Checkpoint: 'LOAD', Level: 'TRANSACTION', DirectHostId: 'D' },
  ],
  [
    'GroupageServiceProcessing/json/GetGroupageServiceByUnitIds',
    () => {
      // The two search modes are sent together as one number, 5.
      const searchModes = { refIdLabel: true, masterRefIdLabel: true };
      const options = { bitMaskForPreload: ['DONE'] };
      return webService.getGroupageServiceByUnitIds(['U'], { searchModes, checkpoints: ['A'] }, options);
    },
    { Ids: ['U'], RelevantCheckpoints: ['A'], SearchMode: 5, State: filter(4) },
  ],
  [
    'OrderManagementProcessing/json/GetGroupageService',
    () => {
      // The search filter and the output filter are independent: "DONE" gives the mask 4 for the
      // search, while the output keeps 0. The first level says where to search and the second how
      // far down the answer should reach, hence UNIT and JOB.
      const options = {
        interface: 'OrderManagementProcessing',
        searchFilter: { bitMask: ['DONE'], valueTypes: 'LABEL' },
        searchComObj: other,
        storageComObj: branch,
      };
      return webService.getGroupageServiceByRefIdLabelsAndState('uni', 'job', 'L', null, options);
    },
    {
      OutputFilter: { Checkpoints: [], CompleteDataLevel: 'JOB', StateFilter: filter() },
      SearchFilter: {
        ...{ Checkpoints: [], ComObj: hostOther, StorageComObj: hostBranch, Level: 'UNIT' },
        ...{ StateFilter: filter(4), Values: ['L'], ValueTypes: ['LABEL'] },
      },
      IncludeImages: true,
    },
  ],
  [
    'OrderData/json/GetInventoryByComObjects',
    () => webService.getInventoryListByComObjects({}),
    { ComObjects: [null], RetourFlag: false },
  ],
  [
    'OrderData/json/FillAndGenerateTemplateRepOrder',
    () => webService.getCompleteRepOrder(0, '', true, 0),
    { RepOrderData: { Id: 1 }, SkipDeviceUserRestrictions: true },
  ],
  [
    'OrderData/json/GetAvailableProcessesForPreloading',
    () => webService.getAvailableProcessesForPreloading(registration, 'LOAD', { directHostId: 'D' }),
    { DeviceId: '4711', IncludedCheckpoints: ['LOAD'], DirectHostId: 'D' },
  ],
  [
    'GroupageServiceDirectHost/json/GetAvailableProcessesForComObj',
    () =>
      webService.getAvailableProcessesForPreloading(registration, [], { interface: 'DirectHostInterface' }),
    { ComObj: { ...hostBranch, Active: false } },
  ],
  ['ETA/json/FetchETAData', () => webService.getEtaData('RT4711'), { ProRefIds: ['RT4711'] }],
  [
    'OrderData/json/CompleteRetourOrder',
    () => webService.completeRetourOrder('S', 'L', other),
    { ProcessRefIdLabel: 'L', StatusValue: 'S', ComObject: hostOther },
  ],
  [
    'OrderData/json/SendRetourOrder',
    () => webService.sendRetourOrder('S', other),
    { StatusValue: 'S', ComObject: hostOther },
  ],
  [
    'OrderData/json/ActivateProcessForTransfer',
    () => webService.activateProcessForTransfer(['L'], true, { requestComObj: other }),
    { RefIdLabels: ['L'], ComObj: hostOther, Type: 'TOUR' },
  ],
  [
    'OrderData/json/DeactivateProcessForTransfer',
    () => webService.deactivateProcessForTransfer(['L']),
    { RefIdLabels: ['L'] },
  ],
];

test.each(requests)('requests about tours have the form that %s needs', async (operation, call, Reqdata) => {
  const { asked, body } = await askBackend(call);
  // The comparison is exact, so an additional member in a request fails its row. Comparing both
  // values at once shows the operation and the body together when a row fails.
  expect([asked, body]).toEqual([operation, { Reqdata }]);
});

// Each row has the period, the current day, and the expected first and last limits. The last limit
// is the midnight after the last day: on Saturday, 30 March, "todayOrWeekend" runs until Tuesday,
// 2 April, 0:00, and so includes Monday. On Wednesday, 3 April, it covers just that day. Undefined
// means that the period is open on that side, and an unknown name leaves both sides open.
test.each([
  ['todayOrWeekend', '2024-03-30', '2024-03-30', '2024-04-02'],
  ['todayOrWeekend', '2024-03-31', '2024-03-31', '2024-04-02'],
  ['todayOrWeekend', '2024-04-03', '2024-04-03', '2024-04-04'],
  ['todayAndYesterday', '2024-04-03', '2024-04-02', '2024-04-04'],
  ['fromYesterday', '2024-04-03', '2024-04-02', undefined],
  ['olderOrToday', '2024-04-03', undefined, '2024-04-04'],
  ['unset', '2024-04-03', undefined, undefined],
])('the period "%s" for tours begins and ends at midnight: %s', async (planningDate, today, first, end) => {
  // Just `Date` is replaced, so that timers which the request may wait for keep running. The odd
  // time of day shows whether hours, minutes, seconds and milliseconds are all cut off.
  vi.useFakeTimers({ now: moment(`${today}T14:30:15.123`).toDate(), toFake: ['Date'] });
  const options = {
    interface: 'OrderManagementProcessing',
    preloadOptions: { planningDate, includeClosed: true },
  };
  // The addressees in the last argument are expected in `ComObjs`, in place of the registration's
  // own branch.
  const { asked, body } = await askBackend(() =>
    webService.getAvailableProcessesForPreloading(registration, 'LOAD', options, [other]),
  );
  expect(asked).toBe('OrderManagementProcessing/json/GetAvailableProcessesForPreload');
  // Midnight is meant in local time and then written in UTC, so the expected text depends on the
  // time zone of the machine. A missing day stays undefined.
  const midnight = (day?: string) => day && moment(day).toISOString();
  const { LogOnParameter } = (body as { Reqdata: { LogOnParameter: Record<string, unknown> } }).Reqdata;
  expect(LogOnParameter).toMatchObject({
    ...{ Active: false, AddInfo: '', Checkpoints: ['LOAD'], ComObjs: [hostOther] },
    ...{ IncludeClosed: true, OnlyPreloadFirstProcess: false },
  });
  // Checked apart from the other members so that a limit which should be missing fails the test if
  // it is sent.
  expect([LogOnParameter.PlanningDateMin, LogOnParameter.PlanningDateMax]).toEqual(
    [first, end].map(midnight),
  );
});

/**
 * Counts in the order of the levels: tours, stops, jobs, units.
 */
const sizeOf = (set: GroupageSet) => [set.pro(), set.tra(), set.job(), set.uni()].map(({ length }) => length);

test('a driver gets the tour of the day, can find a package, and gets the expected arrivals', async () => {
  await startTestBackend();
  // The sample is one tour with 5 stops, 12 jobs and 60 units, and nothing to delete.
  const { update, delete: deleted } = await webService.getGroupageData(true, '4711');
  expect([sizeOf(update), sizeOf(deleted)]).toEqual([
    [1, 5, 12, 60],
    [0, 0, 0, 0],
  ]);
  // A unit found with `adhoc` is marked by a flag, which tells it apart from units of the planned
  // tour.
  const found = await webService.getGroupageServiceByUnitIds(['47110102003'], { adhoc: true });
  expect(found.uni()[0]!.target).toMatchObject({ refIdLabel: '47110102003', flagList: ['ADHOC'] });
  const listed = await webService.getAvailableProcessesForPreloading(registration);
  expect(listed.pro()[0]!.target.refIdLabel).toBe('4711');
  // The two ids aren't interchangeable: arrivals and the order of stops are requested by `refId`,
  // task groups by `taskRefId`.
  const { refId, taskRefId } = update.pro()[0]!;
  expect((await webService.getEtaData(refId))[0]!.traEtaData).toHaveLength(5);
  // Positions start with 0, so the fifth stop has position 4.
  expect((await webService.requestNewOrderingOfStops(refId))[refId]![4]).toEqual({
    traRefId: 'RT4711-5',
    positionNo: 4,
  });
  // Levels without requested ids come back as empty lists, not as missing members.
  expect(await webService.getTaskGroupIdForTaskId({ pro: [taskRefId] })).toEqual({
    ...{ pro: [{ taskRefId, taskGroupId: 'GT4711' }], tra: [], job: [], uni: [] },
  });
  expect(await webService.masterUnitElements('47110102')).toHaveLength(4);
});

test('in training mode, samples replace the tours, and nothing is sent', async () => {
  // The back-end runs just to record requests, so that the last check can show that there were
  // none.
  const backend = await startTestBackend();
  const answer = { data: { Response: { GroupageService: hostTours([dayTour], new Date()) } } };
  const documents = { trainingData: answer, trainingDataSorting: answer, trainingDataReroute: answer };
  // The settings hold each training document as JSON text, not as an object.
  const trainingData = Object.fromEntries(
    Object.entries(documents).map(([name, document]) => [name, JSON.stringify(document)]),
  );
  settings.setTemporarySettings({ masterData: { trainingData } });
  webService.setTrainingMode(true);

  // The updated and the rerouted tours come from their own documents. No sample is given for
  // `statusSync`, so it stays empty.
  const { update, reroute, statusSync } = await webService.getGroupageData(true, '4711');
  expect([update, reroute, statusSync].map((set) => set.uni().length)).toEqual([60, 60, 0]);
  // With false as the first argument, training mode gives no tasks, so the samples aren't
  // delivered again.
  expect((await webService.getGroupageData(false, '4711')).update.getItemCount()).toBe(0);
  const search = (level: string, label: string) =>
    webService.getGroupageServiceByRefIdLabelsAndState(level, 'uni', label, null, null, true);
  // A search for a unit checks the label against the samples: a known label gives the whole tour
  // with its 60 units, an unknown one gives nothing. A search for a tour accepts any label, as the
  // third search shows.
  expect((await search('uni', '47110102003')).uni()).toHaveLength(60);
  expect((await search('uni', 'other')).uni()).toHaveLength(0);
  expect((await search('pro', 'other')).uni()).toHaveLength(60);
  // Kept in a variable so that the check below can show that the search leaves the caller's object
  // unchanged.
  const unitSearch = {};
  const options = { bitMaskForPreload: ['DONE'] };
  expect((await webService.getGroupageServiceByUnitIds(['1'], unitSearch, options)).uni()).toHaveLength(0);
  expect(unitSearch).toEqual({});
  expect(backend.requests).toEqual([]);
});

// A missing `Response` and one that is null must both give an empty set, so that callers can use
// the result without checking for null.
test.each([{}, { Response: null }])(
  'a search returns nothing if the back-end has answered %j',
  async (answer) => {
    const search = () => webService.getGroupageServiceByRefIdLabelsAndState('uni', 'uni', '4711');
    const { result } = await askBackend(search, 'GetGroupageServiceByRefIdLabelsAndState', answer);
    expect(result.getItemCount()).toBe(0);
  },
);
