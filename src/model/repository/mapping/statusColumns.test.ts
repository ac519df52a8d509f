/*
 * Checks that a status comes back from its stored form unchanged. Statuses are written with
 * `toStatusText`, put into a row and mapped back by `read`, and both sides are compared as JSON. A
 * further test walks the members of each status class to find those that no table stores, and the
 * last ones cover earlier forms and unreadable texts. The mapper comes from the shared container,
 * so `beforeAll` has to set it up before the first `read`.
 */
import { beforeAll, expect, test, vi } from 'vitest';
import { moment } from '../../../core/date';
import { Container } from '../../../core/dependencyInjection';
import { ObjectFactory } from '../../../core/objectFactory';
import { RepositoryMapper } from '../../../core/objectMapper';
import { AdditionalText } from '../../data/additionalText';
import { Address } from '../../data/address';
import { ComObject } from '../../data/comObject';
import { Image } from '../../data/image';
import { OpeningHours } from '../../data/openingHours';
import { Packing } from '../../data/packing';
import { Payment } from '../../data/payment';
import { PositionInfo } from '../../data/positionInfo';
import { recordClasses } from '../../data/recordClasses';
import { Registration } from '../../data/registrationRecord';
import { ChamberData } from '../../data/status/chamberData';
import { JobStatus } from '../../data/status/jobStatus';
import { PaymentSignature } from '../../data/status/paymentSignature';
import { ProcessStatus } from '../../data/status/processStatus';
import type { BaseTaskStatus } from '../../data/status/taskStatus';
import { TransactionStatus } from '../../data/status/transactionStatus';
import { UnitStatus } from '../../data/status/unitStatus';
import { type TaskLevel, taskLevels } from '../../data/taskLevel';
import { UnitPacking } from '../../data/unitPacking';
import { toStatusText } from '../jsonObjects';
import { mappings } from '../mapping';
import { statusAddresses, statusFields } from './statusColumns';
import { statusKeys } from './statusKeys';

/**
 * A fixed moment, whose JSON form is the same UTC text in whatever time zone the tests run.
 */
const time = moment('2026-05-04T06:30:00.000Z');
/**
 * `Object.assign` calls setters, so members behind accessors can be given just like plain fields.
 */
const make = <Made extends object>(type: new () => Made, members: Partial<Made>): Made =>
  Object.assign(new type(), members);

/**
 * Passing both sides through JSON compares times and durations by their text instead of their
 * inner state, and drops members that are undefined.
 */
const plain = (status: BaseTaskStatus) => JSON.parse(JSON.stringify(status));

function read(level: TaskLevel, columns: object): BaseTaskStatus {
  // The given columns come last, so a test can override these defaults.
  const row = { date_time: time.toISOString(), processing_id: 0, ...columns };
  const status = Container.get(RepositoryMapper).map(
    row,
    new recordClasses.Status[level](),
    `${level}Status`,
  );
  // Runs after the mapping because it needs the members that have been read.
  status.calcEditState();
  return status;
}

beforeAll(() => {
  Container.get(ObjectFactory).initialize([recordClasses]);
  Container.get(RepositoryMapper).initialize([mappings]);
});

const comObject = new ComObject({ branch: '12' });
/**
 * A record with a time inside a pair, which shows whether nested values regain their form too.
 */
const pictures = {
  photo: { type: 'imageList', value: [make(Image, { content: 'data:,', datetime: time })] },
};
/**
 * Part of every status in the list below, so the same members are checked at each level.
 */
const common = {
  datetime: time,
  text: 'Delivered',
  flagList: ['SCANNED'],
  keyValuePairs: pictures,
  taskKeyValuePairs: { gate: { type: 'text', value: '7' } },
  tracking: { storageComObj: comObject },
  transferProps: { a: [1] },
  tourContextNo: 'C1',
};
/**
 * A pause that is still open: the null of `end` has to survive, and the duration is compared as
 * `PT45M`.
 */
const pause = { start: time, end: null, targetDuration: moment.duration(45, 'minutes'), autoEnd: true };
const packing = [make(Packing, { packingId: 'EUR', deliver: 3 })];
const times = [{ recType: 'ARRIVAL', datetime: time }];

/**
 * The members differ by level. `packing`, for one, is a list for `pro` and `tra`, but a single
 * record for `uni`.
 */
const statuses: [TaskLevel, BaseTaskStatus][] = [
  [
    'pro',
    make(ProcessStatus, {
      ...common,
      ticketId: 'T1',
      packing,
      pauseData: pause,
      sealList: [{ no: '1' }],
      timestampList: times,
      originalComObj: comObject,
    }),
  ],
  [
    'tra',
    make(TransactionStatus, {
      ...common,
      packing,
      callData: { called: true },
      dateList: times,
      additionalTextList: [make(AdditionalText, { text: 'Ring twice' })],
      originalProcessAddInfo: {
        contextRefIdLabel: 'A',
        refIdLabel: 'B',
        planningDate: time,
        originalComObj: comObject,
      },
    }),
  ],
  [
    'job',
    make(JobStatus, {
      ...common,
      callData: { called: true },
      processingAddress: make(Address, { name1: 'Linde' }),
      positionInfo: [make(PositionInfo, { id: 'P1', weight: 5 })],
      packingExchangeAddInfo: { address: make(Address, { name1: 'Ulme' }), remark: 'none' },
      payment: [make(Payment, { value: 12.5, datetime: time })],
      immediatePayer: make(PaymentSignature, { signerName: 'Kim' }),
      openingHoursAddressee: make(OpeningHours, { from1: moment.duration(8, 'hours') }),
      chamberData: [make(ChamberData, { no: '2' })],
      extraServices: [{ code: 'LIFT' }],
      taraWeight: 4,
    }),
  ],
  [
    'uni',
    make(UnitStatus, {
      ...common,
      packing: make(UnitPacking, { no: 'KT' }),
      masterElement: { no: 'M1', consolidationStateChanged: { dateTime: time } },
    }),
  ],
];

// Apart from the defaults in `read`, the row has only `json_obj`, so whatever else the status
// holds must come back from that text.
test.each(statuses)('a status that a driver has entered is read as it was stored: %s', (level, status) => {
  const stored = read(level, { json_obj: toStatusText(level, status, 'entered') });
  expect(plain(stored)).toEqual(plain(status));
});

test('the plans of a tour and a consignment are read as they were stored', () => {
  const tour = make(ProcessStatus, {
    datetime: time,
    tourInfo: { startTime: time, endTime: null, origin: make(Registration, { tourNo: '4711' }) },
    estimatedEndOfTour: { dateTime: time, location: make(Address, { city: 'Ulm' }) },
    loadingUnitList: [{ no: '1', type: 'TRUCK', subType: '', position: '', fillingLevel: '' }],
  });
  // Has both kinds of appointments, because a period keeps its times in a list and a fixed one has
  // a single `dateTime`.
  const job = make(JobStatus, {
    datetime: time,
    haulier: make(Address, { valid: true, city: 'Ulm' }),
    appointmentList: [
      { checkpoint: '', recType: 'PERIOD', period: [{ dateTime1: time, dateTime2: time }] },
      { checkpoint: '', recType: 'FIX', dateTime: time },
    ],
  });
  // `as const` keeps `'pro'` and `'job'` as literal types, which `read` needs for its level.
  for (const [level, status] of [['pro', tour] as const, ['job', job] as const]) {
    const stored = read(level, { json_obj: toStatusText(level, status, 'planned') });
    expect(plain(stored)).toEqual(plain(status));
  }
});

/** Members that are stored or found in other ways than by `statusKeys`. */
const otherwiseKept = [
  // Members whose columns are read separately, and ids of rows.
  ...['addInfo', 'anonymous', 'geoFenceList', 'groupFlags', 'image', 'reasonCode'],
  ...['dbId', 'dbProcessingId', 'dbTaskId'],
  // Members that are found by the code of the status, or computed from others.
  ...['master', 'initialValue'],
  // Times that the driver enters are stored in `dateList`.
  ...['newAppointment', 'waitingTimeFrom', 'waitingTimeTo'],
];

test.each(taskLevels)('no member of a status is lost at the next start: %s', (level) => {
  const status = new recordClasses.Status[level]();
  const members: string[] = [];
  // Finds the fields, but not the accessors, since those of a class aren't enumerable. The loop
  // over the prototypes adds them.
  for (const name in status) members.push(name);
  for (
    let type = Object.getPrototypeOf(status);
    type !== Object.prototype;
    type = Object.getPrototypeOf(type)
  )
    for (const [name, { set }] of Object.entries(Object.getOwnPropertyDescriptors(type)))
      if (set) members.push(name);
  // The fourth element of an entry names the field if it differs from the stored name: `a: [x, y,
  // z, 'b']` counts as `b`, and without `'b'` it counts as `a`.
  const keys = Object.entries(statusKeys[level]).map(([name, [, , , field = name]]) => field);
  const stored = [...Object.values(statusFields[level]), ...Object.values(statusAddresses[level]), ...keys];
  // Lets a field `_text` and its accessor `text` count as the same member.
  const own = (name: string) => name.replace(/^_/, '');
  // Only consignments and packages store their chamber.
  const chambers = level === 'pro' || level === 'tra' ? ['chamber', 'chamberType'] : [];
  // A new member of a status must be found in one of these sources, or the test fails until it is
  // stored or listed as an exception.
  const kept = new Set([...stored.map((name) => own(String(name))), ...otherwiseKept, ...chambers]);
  const forgotten = members.map(own).filter((name) => !kept.has(name) && !name.startsWith('editState'));
  // Comparing with an empty list, rather than checking a length, makes a failure show the names.
  expect(forgotten).toEqual([]);
  // The opposite direction: a name in the tables that the class doesn't have is a mistake as well.
  // Here the names must match exactly, underscore included.
  expect(stored.filter((name) => !members.includes(String(name)))).toEqual([]);
});

test('rows of earlier versions can be read: lists of pairs and packings, and corners as pairs', () => {
  const unit = read('uni', {
    json_obj: JSON.stringify({
      keyValuePairs: [{ key: 'gate', text: '7' }],
      packing: [{ no: 'KT' }, { no: 'EUR' }],
    }),
  }) as UnitStatus;
  // The pairs of the earlier list belong to the task, so `keyValuePairs` stays empty, and each
  // pair becomes an entry of type `text` under its key.
  expect([unit.keyValuePairs, unit.taskKeyValuePairs]).toEqual([{}, { gate: { type: 'text', value: '7' } }]);
  // A unit has one packing, so the first of the list is kept and `EUR` is dropped.
  expect(unit.packing).toEqual(make(UnitPacking, { no: 'KT' }));

  // Mixes both forms in one list. In a pair, the latitude comes first: `[48, 10]` is latitude 48
  // and longitude 10.
  const corners = [[48, 10], { latitude: 49, longitude: 11 }];
  const stop = read('tra', {
    geo_fence: JSON.stringify([{ geoCoordinateList: corners }]),
  }) as TransactionStatus;
  expect(stop.geoFenceList[0]!.geoCoordinateList).toEqual([{ latitude: 48, longitude: 10 }, corners[1]]);
});

test('an unreadable text is reported, and only its own field is lost', () => {
  // Keeps the expected errors out of the output and counts them.
  const log = vi.spyOn(console, 'error').mockReturnValue();
  // Has two faults: `packing` is a number instead of a list, and the text of `images` breaks off.
  // `guideNo` shares its text with `packing` and must still be read, as must the other columns.
  const stop = read('tra', {
    value: 'ACP',
    json_obj: '{"packing":5,"guideNo":"G1"}',
    images: '{',
    group_flags: 4,
  }) as TransactionStatus;
  expect([stop.value, stop.guideNo, stop.packing, stop.image, stop.groupFlags]).toEqual([
    'ACP',
    'G1',
    [],
    [],
    ['INTERNAL'],
  ]);
  // One report for `packing` and one for `images`.
  expect(log).toHaveBeenCalledTimes(2);
});
