import { expect, test } from 'vitest';
import { Container } from '../../../core/dependencyInjection';
import { MdSettings } from '../../../masterData/mdSettings';
import { ComObject } from '../../data/comObject';
import { GroupageSet } from '../../data/groupage/groupageSet';
import type { Task } from '../../data/groupage/taskTypes';
import { makeTask } from '../../data/groupage/testing/makeSet';
import type { ProcessingOptions } from '../processingOptions';
import { asSent, createWebService } from '../testing/requestTools';

const webService = createWebService();
const TIME = '2024-05-17T08:30:00.000Z';
const addressee = new ComObject({ branch: '12', active: true });
const hostAddressee = { ComId: 'B12', Branch: '12', Active: true };

/** Returns the request that adds these tasks. The first letter of each id is the level: tour, stop, job or unit. */
function addedTasks(tasks: Record<string, Partial<Task>>, options?: ProcessingOptions) {
  const set = new GroupageSet();
  for (const [id, members] of Object.entries(tasks))
    set.addItem(Object.assign(makeTask(id), members) as Task);
  const processing = { processingRefId: 'P', status: [], tasks: set };
  const [user, unused] = ['Ada', undefined];
  const { params } = webService._genAddGroupageServiceData(
    [processing],
    addressee,
    user,
    TIME,
    unused,
    options,
  );
  return asSent(params).Reqdata.GroupageService;
}

const isOf = (Parent: [string, string], Child: [string, string]) => ({
  Parent: { Level: Parent[0], MappingId: Parent[1] },
  Child: { Level: Child[0], MappingId: Child[1] },
});

const placed = (parent: string, hostParent?: string) => ({
  parent_taskRefId: parent,
  parent_hostTaskRefId: hostParent,
});

test('a new task refers to its parent, whether that is new, known to the back-end or missing', () => {
  const tasks = addedTasks({
    T1: {},
    S1: placed('T1'),
    S2: {},
    S3: {},
    J1: placed('S1'),
    J2: placed('S9', 'H9'),
    J3: placed('S9', 'H9'),
    J4: {},
  });
  expect(tasks.MappingElementList).toEqual([
    isOf(['PROCESS', 'T1'], ['TRANSACTION', 'S1']),
    isOf(['PROCESS', '0'], ['TRANSACTION', 'S2']),
    isOf(['PROCESS', '0'], ['TRANSACTION', 'S3']),
    isOf(['TRANSACTION', 'S1'], ['JOB', 'J1']),
    isOf(['TRANSACTION', 'S9'], ['JOB', 'J2']),
    isOf(['TRANSACTION', 'S9'], ['JOB', 'J3']),
    isOf(['TRANSACTION', '1'], ['JOB', 'J4']),
  ]);
  expect(tasks.ProcessElementList).toEqual([
    expect.objectContaining({ MappingId: 'T1', TaskId: null, ComObj: hostAddressee }),
    { MappingId: '0', ComObj: hostAddressee },
  ]);
  expect(tasks.TransactionElementList.slice(3)).toEqual([
    { MappingId: 'S9', TaskId: 'H9' },
    { MappingId: '1' },
  ]);
  expect(tasks.UnitElementList).toEqual([]);
});

test('the whole plan of a new task is sent, even a weight of 0', () => {
  const job = makeTask('J1');
  Object.assign(job.target, { refIdLabel: '4711', weight: 0, volume: 0, planningTimeOfDay: null });
  const unit = makeTask('U1');
  Object.assign(unit.target, {
    unitType: 'BOX',
    masterRefIdLabel: 'M',
    flagList: ['IS_COPIED', 'ADHOC', 'IS_MASTER_UNIT'],
    createdBy: 'SCANNER',
  });
  const tasks = addedTasks({
    J1: { target: job.target } as Partial<Task>,
    U1: { target: unit.target } as Partial<Task>,
  });
  expect(tasks.JobElementList[0].AddInfoHost).toEqual({
    ...{ RefIdLabel: '4711', NoAddInfosAvailable: true, Weight: 0 },
    ...{ FlagList: [], ReceiverRouting: null, KeyValuePairs: [] },
  });
  expect(tasks.UnitElementList[0]).toMatchObject({
    AddInfoHost: { Type: 'MAS', FlagList: ['IS_MASTER_UNIT'], Master: { RefIdLabel: 'M' } },
    CreatedBy: { System: 'SCANNER', User: 'Ada' },
    Checkpoint: 'NEUTRAL',
  });
});

test('the id of an item is only sent if items are registered', () => {
  const item = { J1: { refId: 'R1' } };
  expect(addedTasks(item).JobElementList[0]).not.toHaveProperty('RefId');
  expect(addedTasks(item, { sendRefIdInAddGroupageService: true }).JobElementList[0].RefId).toBe('R1');
  const settings = Container.get(MdSettings);
  settings.setTemporarySettings({ newOnlineTaskId: { NEUTRAL: { alwaysRegisterItem: true } } });
  expect(addedTasks(item).JobElementList[0].RefId).toBe('R1');
  settings.revertTemporarySettings();
});
