/*
 * Checks what the tasks that report to the back-end send, by running them against a test back-end
 * and comparing the recorded requests. The table `reports` pairs tasks with the operation and data
 * they should produce; it is built once when the module loads and serves both the test of normal
 * sending and that of training mode. The other tests cover what the table cannot show: ids that
 * change between two sendings, merging and dividing of requests, and tasks that have nothing to
 * send.
 */
import { expect, test, vi } from 'vitest';
import { moment } from '../../../core/date';
import { Container } from '../../../core/dependencyInjection';
import { Address } from '../../data/address';
import { CheckListResult } from '../../data/checkListResult';
import { CoupleState } from '../../data/coupleState';
import { Fueling } from '../../data/fueling';
import { Image } from '../../data/image';
import { ItemManagementTransaction } from '../../data/itemManagementTransaction';
import { LoadingUnitSet } from '../../data/loadingUnitSet';
import { MiscItem } from '../../data/miscItem';
import { PackingAccountTransactionHost } from '../../data/packingAccountTransactionHost';
import { Registration } from '../../data/registrationRecord';
import { Vehicle } from '../../data/vehicle';
import { VehicleCheckResult } from '../../data/vehicleCheckResult';
import { QueueValues } from '../../sending/queueValues';
import { asSent, createWebService, make } from '../testing/requestTools';
import { startTestBackend } from '../testing/startTestBackend';
import { taskClasses } from './taskClasses';
import type { Task } from './wsqTask';
import { DoItemTransactionTask } from './wsqTaskDoItemTransaction';
import { DoPackingTransactionTask } from './wsqTaskDoPackingTransaction';
import { InsertCommentTask } from './wsqTaskInsertComment';
import { InsertDriverEventTask } from './wsqTaskInsertDriverEvent';
import { SendVehicleStatusTask } from './wsqTaskSendVehicleStatus';
import { SetActivityStatusTask } from './wsqTaskSetActivityStatus';
import { SetCoupleStateTask } from './wsqTaskSetCoupleState';
import { SetDeviceReassignmentStatusTask } from './wsqTaskSetDeviceReassignmentStatus';
import { SetInstructionStatusTask } from './wsqTaskSetInstructionStatus';
import { SetItemCheckResultTask } from './wsqTaskSetItemCheckResult';
import { SetLoadingUnitStatusTask } from './wsqTaskSetLoadingUnitStatus';
import { SetMiscItemStatusTask } from './wsqTaskSetMiscItemStatus';
import { SetTextMessageStatusOrSynchronizationTask } from './wsqTaskSetTextMessageStatusOrSynchronization';
import { SetVehicleCheckResultTask } from './wsqTaskSetVehicleCheckResult';

createWebService();

/**
 * The same text is used as input, through `moment(TIME)`, and in the expected requests, so it has
 * to be written exactly as times are sent: in UTC and with milliseconds.
 */
const TIME = '2024-05-17T08:30:00.000Z';
/**
 * The vehicle and the trailer have different numbers so that a request shows which of them it was
 * made for.
 */
const registration = make(Registration, {
  deviceId: '4711',
  vehicle: make(Vehicle, { vehicleNo: 'V1' }),
  trailer: make(Vehicle, { vehicleNo: 'T1' }),
});
const status = { value: 'FUEL', datetime: moment(TIME), registration };
/**
 * The origin expected for `registration`. It names the vehicle V1; the status of a trailer is the
 * exception in the table and replaces `VehicleId` with T1.
 */
const Origin = { DeviceId: '4711', VehicleId: 'V1', System: 'QORE' };
const photo = make(Image, {
  seriesId: 'S1',
  datetime: moment(TIME),
  content: 'data:image/png;base64,UEhPVE8=',
});
/**
 * The form in which `photo` is expected in a request: the series id becomes the file name, and the
 * content loses its `data:image/png;base64,` prefix.
 */
const document = { FileType: 'JPG', FileName: 'S1', Timestamp: TIME, Content: 'UEhPVE8=' };

/** Creates the task from its stored form, as a later run of the app does. */
function restore(task: Task, uniqueRequestId = 'R1'): Task {
  // `taskClasses` holds functions that return a class, hence the call. A task whose type has no
  // entry there could not be restored, and the test would fail here.
  const type = taskClasses[task.type]!();
  return new type(asSent(task.parameters) as never, uniqueRequestId);
}

/**
 * `reqdata` is compared as a whole, so an additional field makes the test fail except where
 * `objectContaining` is used. Some rows show what is left out: `loadingUnit1` has an empty number
 * and is not sent at all, while `loadingUnit2` is sent without its empty type. The destination of
 * the item has both branch 12 and driver D1, but only the driver is sent. The packing number EP is
 * repeated in both accounts. Id 17 becomes an appointment for the subject `organizerTask`, but not
 * for `unheardOf`.
 */
const reports: [task: Task, operation: string, reqdata: unknown][] = [
  [
    SetVehicleCheckResultTask.create(new VehicleCheckResult(), registration, []),
    'VehicleCheck/json/SetVehicleCheckResultList',
    { VehicleCheckList: { VehicleCheckResultElement: [expect.objectContaining({ Contacts: [] })] } },
  ],
  [
    SetItemCheckResultTask.create(new CheckListResult(), registration),
    'ItemCheck/json/SetItemCheckResultList',
    { ItemCheckList: [expect.objectContaining({ AddInfo: expect.objectContaining({ Origin }) })] },
  ],
  [
    SendVehicleStatusTask.create(status),
    'VehicleStatus/json/SetVehicleStatusList',
    { VehicleStatusList: [{ Value: 'FUEL', DateTime: TIME, AddInfo: { Origin } }] },
  ],
  [
    SendVehicleStatusTask.create({
      ...status,
      trailer: true,
      mileage: 5,
      fueling: make(Fueling, { receiptNo: 'B1' }),
      process: { refId: '7', target: { refIdLabel: 'Tour 7' } },
    }),
    'VehicleStatus/json/SetVehicleStatusList',
    {
      VehicleStatusList: [
        expect.objectContaining({
          AddInfo: {
            Origin: { ...Origin, VehicleId: 'T1' },
            Fueling: expect.objectContaining({ ReceiptNo: 'B1' }),
            Vehicle: { No: 'T1', Group: 'TRAILER', Mileage: 5 },
            ProcessElementList: [{ RefId: '7', AddInfoHost: { RefIdLabel: 'Tour 7' } }],
          },
        }),
      ],
    },
  ],
  [
    SetCoupleStateTask.create([
      make(CoupleState, {
        action: 'ADD',
        vehicleNo: 'V1',
        loadingUnit1: { loadingUnitNo: '', loadingUnitBranch: '46', loadingUnitType: 'BOX' },
        loadingUnit2: { loadingUnitNo: 'L2', loadingUnitBranch: '46', loadingUnitType: '' },
      }),
      new CoupleState(),
    ]),
    'DeviceCombinationRecognition/json/SetCoupleStateWithNos',
    [
      {
        Action: 'ADD',
        Force: true,
        VehicleNo1: 'V1',
        LoadingUnit2: { LoadingUnitNo: 'L2', LoadingUnitBranch: '46' },
      },
      { Force: true },
    ],
  ],
  [
    SetDeviceReassignmentStatusTask.create(moment(TIME), 'DONE', null, 'F1'),
    'DeviceReassignment/json/SetDeviceReassignmentStatus',
    { DateTime: TIME, Value: 'DONE', DeviceGroupName: null, FleetId: 'F1' },
  ],
  [
    DoItemTransactionTask.create(
      [
        make(ItemManagementTransaction, {
          timestamp: moment(TIME),
          item: { no: 'K7', type: 'KEY' },
          source: { branch: { no: '12' } },
          destination: { branch: { no: '12' }, driver: { no: 'D1' } },
        }),
      ],
      registration,
    ),
    'ItemManagement/json/DoTransaction',
    {
      Transactions: [
        {
          Timestamp: TIME,
          AddInfo: { Origin },
          Destination: { Driver: { No: 'D1' } },
          Item: { No: 'K7', Type: 'KEY' },
          Source: { Branch: { No: '12' } },
        },
      ],
    },
  ],
  [
    DoPackingTransactionTask.create(
      [
        make(PackingAccountTransactionHost, {
          timestamp: moment(TIME),
          packingNo: 'EP',
          amount: 8,
          sourceAccount: { supplier: make(Address, { id: 'S1' }) },
          destinationAccount: { branch: { no: '12' } },
          addInfo: { customReferences: [], signers: [{ name: 'Eva', type: 'SUPPLIER' }] },
        }),
      ],
      '12',
      registration,
    ),
    'PackingAccount/json/DoTransaction',
    {
      Transactions: [
        {
          AddInfo: { Signers: [{ Name: 'Eva', Type: 'SUPPLIER' }], Origin },
          Amount: 8,
          Timestamp: TIME,
          DestinationAccount: { Branch: { No: '12' }, PackingNo: 'EP' },
          SourceAccount: { Supplier: { AddrId: 'S1' }, PackingNo: 'EP' },
        },
      ],
    },
  ],
  [
    SetInstructionStatusTask.create(['I1'], 'PROCESSED', moment(TIME), 'data:image/png;base64,U0lHTg=='),
    'Ddd/json/SetInstructionStatus',
    {
      StatusValues: [
        {
          InstructionHashes: ['I1'],
          Status: 'PROCESSED',
          Timestamp: TIME,
          Signature: { Data: 'U0lHTg==', Type: 'JPG' },
        },
      ],
    },
  ],
  [
    InsertDriverEventTask.create('REST', 'Rest', 'R', 'Slept', moment(TIME), 'D1', 'C1', 'UL-M 1', 'Well', [
      photo,
    ]),
    'Ddd/json/InsertDriverEvent',
    {
      DriverEvents: [
        {
          ...{ Type: 'REST', Description: 'Rest', ShortDescription: 'R', Text: 'Slept', Timestamp: TIME },
          ...{ Driver: { No: 'D1' }, DriverCardNumber: 'C1', VehicleRegistrationNumber: 'UL-M 1' },
          Comments: [{ Subject: 'REST', Text: 'Well', Documents: [document] }],
        },
      ],
    },
  ],
  [
    InsertCommentTask.create('organizerTask', '', 17, 'Done', [photo]),
    'Ddd/json/InsertComment',
    {
      Comments: [{ Subject: 'organizerTask', Text: 'Done', Documents: [document], Appointment: { Id: 17 } }],
    },
  ],
  [
    InsertCommentTask.create('unheardOf', 'H', 17, 'Done'),
    'Ddd/json/InsertComment',
    { Comments: [{ Subject: 'unheardOf', Text: 'Done', Documents: [] }] },
  ],
];

test('reports are sent unchanged, even from an earlier run of the app', async () => {
  const backend = await startTestBackend();
  for (const [task, operation, Reqdata] of reports) {
    // Each task has to finish before the next one starts, because the checks below look at the
    // latest request only. Restoring it first shows that the task does not depend on objects that
    // are lost when its parameters are stored.
    await restore(task).execute();
    expect(backend.requests.at(-1)).toMatchObject({ operation });
    // Of the basis data only the request id is checked. It is the default of `restore`, so a task
    // that made up a new id instead of keeping the stored one would fail.
    expect(backend.requests.at(-1)?.parameters).toEqual({
      Reqdata,
      RequestBasisData: expect.objectContaining({ UniqueRequestId: 'R1' }),
    });
  }
});

test('in training mode, only reassignments of the device and entries of the tachograph archive are sent', async () => {
  const backend = await startTestBackend();
  // The tasks are run as they were created, without `restore`, and in the order of the table. The
  // expected list therefore has the same order, and a new row that is sent in training mode has to
  // be added to it.
  for (const [task] of reports) await task.executeTrainingMode();
  expect(backend.requests.map(({ operation }) => operation)).toEqual([
    'DeviceReassignment/json/SetDeviceReassignmentStatus',
    'Ddd/json/SetInstructionStatus',
    'Ddd/json/InsertDriverEvent',
    'Ddd/json/InsertComment',
    'Ddd/json/InsertComment',
  ]);
});

const activity = { value: 'WORK', text: 'Work', timestamp: TIME, registration };
/**
 * For example, `ids('1')` gives the task id `1` and the reference id `r1`. The prefix makes it
 * visible which of the two ends up in a request.
 */
const ids = (name: string) => ({ taskRefId: name, refId: `r${name}` });

test('an activity is sent with the latest ids that the back-end has given its tasks', async () => {
  const backend = await startTestBackend();
  // The names are built from the task id on the device, so the entry for `ids('1')` is `refId.1`
  // and not `refId.r1`.
  const known = new Map([['refId.1', 'HR1']]);
  // The map is read anew at each call, so an id that is added later is found by the next sending.
  // A name that is not in the map gives undefined, as if the back-end had not yet given that id.
  vi.spyOn(Container.get(QueueValues), 'getData').mockImplementation((name) => known.get(name));
  // The task is created once and sent twice. Different ids in the two requests prove that they are
  // looked up when the task is executed and not when it is created.
  const task = restore(
    SetActivityStatusTask.create({ ...activity, processIds: [ids('1')], transactionIds: [ids('2')] }),
  );
  await task.execute();
  // Before this, only the reference id is known, so the first request still has the device's own
  // task id `1`. The second one has HT1.
  known.set('taskRefId.1', 'HT1');
  await task.execute();
  const sent = backend.requests.map(({ parameters }) => parameters.Reqdata.Activities[0].AddInfo);
  expect(sent.map(({ ProcessElementList }) => ProcessElementList)).toEqual([
    [{ RefId: 'HR1', TaskId: '1' }],
    [{ RefId: 'HR1', TaskId: 'HT1' }],
  ]);
  // Nothing is known about task 2, so even the second request falls back to the ids of the device.
  expect(sent[1].TransactionElementList).toEqual([{ RefId: 'r2', TaskId: '2' }]);
});

test('requests are merged if their lists have at most 500 entries together', () => {
  // The computed key `[list]` comes last and so replaces one of the two empty lists; the other one
  // stays empty. The entries are one and the same empty object, which is enough because only their
  // number matters here.
  const many = (count: number, list = 'TextMessageList') =>
    new SetTextMessageStatusOrSynchronizationTask({
      params: { Reqdata: { TextMessageList: [], SynchronizationData: [], [list]: Array(count).fill({}) } },
    });
  // 250 and 250 entries give exactly 500, which is still allowed.
  expect(many(250).merge(many(250))?.parameters).toMatchObject({
    params: { Reqdata: { TextMessageList: { length: 500 }, SynchronizationData: [] } },
  });
  // The limit applies to both lists together: 400 messages and 100 synchronisation entries make
  // 500 and are merged, but with 101 they make 501, and `merge` returns undefined.
  expect(many(400).merge(many(100, 'SynchronizationData'))).toBeInstanceOf(
    SetTextMessageStatusOrSynchronizationTask,
  );
  expect(many(400).merge(many(101, 'SynchronizationData'))).toBeUndefined();
  // Both lists are empty, so it is not the limit that prevents this merge: requests of this type
  // are not merged.
  expect(SetCoupleStateTask.create([]).merge(SetCoupleStateTask.create([]))).toBeUndefined();
});

test('a merged request can be divided, and each entry is in one part only', () => {
  // The two equal entries are intended. Each must get a part of its own, so three entries give
  // three parts, and a division that dropped duplicates would fail.
  const Reqdata = { TextMessageList: [{ MessageId: 'M1' }], SynchronizationData: ['R1', 'R1'] };
  const parts = new SetTextMessageStatusOrSynchronizationTask({ params: { Reqdata } }).getParts();
  // The messages come first, then the synchronisation entries. The list that a part does not use
  // is still present, but empty.
  expect(parts.map(({ parameters }) => parameters)).toEqual([
    { params: { Reqdata: { TextMessageList: [{ MessageId: 'M1' }], SynchronizationData: [] } } },
    ...Array(2).fill({ params: { Reqdata: { TextMessageList: [], SynchronizationData: ['R1'] } } }),
  ]);
  const keys = ['K7', 'K8'].map((ident) => make(MiscItem, { ident }));
  expect(SetMiscItemStatusTask.create(keys, registration).getParts()).toHaveLength(2);
});

test('requests without loading units or items are not sent', async () => {
  const backend = await startTestBackend();
  await SetLoadingUnitStatusTask.create(new LoadingUnitSet(), registration).execute();
  await SetMiscItemStatusTask.create([], registration).execute();
  // This has to be checked before the next task runs, because that one does send a request.
  expect(backend.requests).toEqual([]);
  // The counterpart with one item shows that the task above was skipped for its empty list and not
  // for another reason.
  await SetMiscItemStatusTask.create([make(MiscItem, { ident: 'K7' })], registration).execute();
  expect(backend.state.entries['ItemStatus/json/SetMiscItemStatusList']).toHaveLength(1);
});
