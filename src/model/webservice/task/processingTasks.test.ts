import { afterEach, beforeEach, expect, test } from 'vitest';
import type { Backend } from '../../../../backend/backend';
import { dayTour } from '../../../../backend/tours';
import { Container } from '../../../core/dependencyInjection';
import { MdSettings } from '../../../masterData/mdSettings';
import { ComObject } from '../../data/comObject';
import { makeTask } from '../../data/groupage/testing/makeSet';
import { Packing } from '../../data/packing';
import { Registration } from '../../data/registrationRecord';
import type { Process } from '../../data/task/process';
import { makeTourTasks } from '../../data/testing/tourTasks';
import type { ProcessingOptions } from '../processingOptions';
import { createWebService, make } from '../testing/requestTools';
import { startQueue } from '../testing/startQueue';
import { startTestBackend } from '../testing/startTestBackend';
import { CancelGroupageServiceStatusTask } from './wsqTaskCancelGroupageServiceStatus';
import { CloseProcessingTask } from './wsqTaskCloseProcessing';
import { DeleteGroupageDataTask } from './wsqTaskDeleteGroupageData';
import { FinalizeProcessingTask } from './wsqTaskFinalizeProcessing';
import { IsFinalizeProcessingAllowedTask } from './wsqTaskIsFinalizeProcessingAllowed';
import { IsSetGroupageServiceStatusAllowedTask } from './wsqTaskIsSetGroupageServiceStatusAllowed';
import { OpenProcessingTask } from './wsqTaskOpenProcessing';

createWebService();
const settings = Container.get(MdSettings);
const registration = make(Registration, { deviceId: '4711' });
const forAll: ProcessingOptions = { interface: 'OrderManagementProcessing' };

let backend: Backend;
let run: Awaited<ReturnType<typeof startQueue>>;
beforeEach(async () => {
  backend = await startTestBackend();
  run = await startQueue();
});
afterEach(() => settings.revertTemporarySettings());

const open = (processes: Process[], options?: ProcessingOptions) =>
  OpenProcessingTask.create(registration, [new ComObject({ branch: '12' })], processes, [], [], '', options);

/** Returns the tour of the day, and one that the back-end does not know. */
function makeTours(): [known: Process, unknown: Process] {
  const [known] = makeTourTasks([dayTour]).pro();
  return [known!, makeTask('T9') as Process];
}

const lastRequest = () => backend.requests.at(-1)?.parameters.Reqdata;

test('a processing is opened for a tour, finalised and closed', async () => {
  const [tour, other] = makeTours();
  const { queue } = run;
  await queue.enqueue(open([tour]));
  await queue.run();
  expect(lastRequest()).toEqual({
    Device: { No: '4711' },
    ProcessingType: 'GROUPAGE_SERVICE_LOAD',
    LogOnParameter: [
      { AddInfo: '', MappingId: 'T4711', ProcessRefId: 'RT4711', ComObj: { ComId: 'B12', Branch: '12' } },
    ],
  });
  const [name] = queue.getDataKeys();
  expect(name).toBe('uniqueIdentifier.RT4711');
  const UniqueIdentifier = queue.getData(name!);

  const both = [tour, other];
  expect(await queue.enqueue(IsFinalizeProcessingAllowedTask.create(both), true)).toEqual([
    { refId: 'RT4711', result: true },
  ]);
  expect(await queue.enqueue(IsSetGroupageServiceStatusAllowedTask.create({ process: tour }), true)).toBe(
    true,
  );
  const cancelled = {
    level: 'job',
    taskIds: ['T4711-1-1'],
    proTaskRefId: 'T4711',
    proRefId: 'RT4711',
  } as const;
  await queue.enqueue(CancelGroupageServiceStatusTask.create(cancelled), true);
  expect(lastRequest()).toMatchObject({
    UniqueIdentifier,
    TaskIds: { JobTaskIds: ['T4711-1-1'], UnitTaskIds: [] },
  });

  tour.currentStatus.packing = [make(Packing, { packingId: 'EP', return: 8 })];
  await queue.enqueue(FinalizeProcessingTask.create(both));
  await queue.run();
  expect(lastRequest().FinalizeParameter).toEqual([
    {
      UniqueIdentifier,
      ProcessElementList: [
        {
          Status: { AddInfoZel3: { PackingList: [{ Id: 'EP', Return: 8 }] } },
          TaskId: 'T4711',
        },
      ],
    },
  ]);

  expect(await queue.enqueue(CloseProcessingTask.create(both), true)).toBe('OK');
  expect(lastRequest().LogOffParameter).toEqual([
    {
      FollowUpStatus: {
        ProcessTaskIds: ['T4711'],
        TransactionTaskIds: tour.transaction().map(({ taskRefId }) => taskRefId),
        JobTaskIds: [],
      },
      ProcessingType: 'GROUPAGE_SERVICE_LOAD',
      UniqueIdentifier,
    },
  ]);
  expect([queue.getDataKeys(), backend.state.reports.processings.size]).toEqual([[], 0]);
});

test('opening a processing counts as refused if the answer has no identifier', async () => {
  settings.setTemporarySettings({ core: { groupage: { useOrderManagementInterface: true } } });
  backend.prepare('OpenProcessing', { answer: { Response: { Processings: [] } } });
  await run.queue.enqueue(open(makeTours()));
  await expect(run.queue.run()).rejects.toThrow('no identifier');
  expect(await run.waiting()).toMatchObject([{ sendTries: 1 }]);
});

test('the order management has only one open processing, which stays open until its cancellation is confirmed', async () => {
  const { queue } = run;
  settings.setTemporarySettings({ core: { groupage: { useOrderManagementInterface: true } } });
  const CANCEL = 'OrderManagementProcessing/json/CancelProcessing';
  await queue.enqueue([open(makeTours()), open([])]);
  await queue.run();
  expect(backend.requests).toHaveLength(1);
  expect(lastRequest().LogOnParameter).toMatchObject([{ ProcessIdents: ['4711', ''], IncludeClosed: false }]);
  const cancel = (isForced = false) =>
    queue.enqueue(CloseProcessingTask.create([], undefined, null, true, isForced), true);
  backend.prepare(CANCEL, {
    answer: { Response: { CancelProcessingResults: [{ ResponseStatus: 'BUSY' }] } },
  });
  expect(await cancel()).toBe('BUSY');
  expect(queue.getDataKeys()).toEqual(['uniqueIdentifier']);
  expect(await cancel()).toBe('OK');
  expect(queue.getDataKeys()).toEqual([]);
  const sent = backend.requests.length;
  expect(await cancel()).toBe('OK');
  expect(backend.requests).toHaveLength(sent);
  backend.prepare(CANCEL, { answer: { Response: { CancelProcessingResults: [{ ResponseStatus: 'OK' }] } } });
  expect(await cancel(true)).toBe('OK');
  expect(lastRequest().LogOffParameter).toEqual([{ ForceCancellation: true }]);
});

test('requests about a processing that is not open do not fail', async () => {
  const { queue } = run;
  const [tour] = makeTours();
  const cancelled = { level: 'job', taskIds: ['J'], proTaskRefId: 'T4711', proRefId: 'RT4711' } as const;
  const answers = async (options?: ProcessingOptions) => [
    await queue.enqueue(IsFinalizeProcessingAllowedTask.create([tour], options), true),
    await queue.enqueue(FinalizeProcessingTask.create([tour], options), true),
    await queue.enqueue(IsSetGroupageServiceStatusAllowedTask.create({ process: tour }, options), true),
    await queue.enqueue(CancelGroupageServiceStatusTask.create(cancelled, options), true),
    await queue.enqueue(CloseProcessingTask.create([tour], undefined, options), true),
  ];
  const nothing = [{ result: 'ALREADY_FINALIZED_OR_CLOSED' }];
  expect(await answers(forAll)).toEqual([nothing, [{ result: 'OK' }], true, undefined, 'OK']);
  expect(backend.requests).toEqual([]);
  expect(await answers()).toEqual([[], [], true, undefined, 'OK']);
  expect(backend.requests.map(({ parameters }) => Object.values(parameters.Reqdata))).toEqual([
    [[]],
    [[]],
    [[]],
  ]);
});

test('training mode has its own processings, and real ones can be opened after it', async () => {
  const { queue, model } = run;
  const [tour] = makeTours();
  model.isTraining = true;
  for (const options of [forAll, undefined]) {
    await queue.enqueue(open([tour], options), true);
    expect(await queue.enqueue(FinalizeProcessingTask.create([tour], options), true)).toHaveLength(1);
  }
  expect(backend.requests).toEqual([]);
  model.isTraining = false;
  await queue.enqueue(open([tour], forAll), true);
  expect(queue.getData('uniqueIdentifier')).toContain('OPEN');
  expect(queue.getDataKeys()).toHaveLength(3);
  await queue.enqueue(DeleteGroupageDataTask.create(), true);
  expect(queue.getDataKeys()).toEqual(['uniqueIdentifier']);
});

test('a setting selects the stops and consignments that are closed with their tour; an invalid one selects all', () => {
  const [tour] = makeTours();
  const close = (taskIdRuleForCloseProcessing: string, isCancelCall = false) => {
    settings.setTemporarySettings({
      processingProcess: { GROUPAGE_SERVICE_LOAD: { taskIdRuleForCloseProcessing } },
    });
    const { params } = CloseProcessingTask.create([tour], undefined, null, isCancelCall).parameters;
    const { TransactionTaskIds, JobTaskIds } = params.Reqdata.LogOffParameter[0].FollowUpStatus;
    return [TransactionTaskIds.length, JobTaskIds.length];
  };
  expect(close("item.taskRefId !== 'T4711-1'")).toEqual([4, 0]);
  expect(close("item.getLevel() === 'job'", true)).toEqual([0, 12]);
  expect(close('item.unheardOf.id', true)).toEqual([5, 12]);
});
