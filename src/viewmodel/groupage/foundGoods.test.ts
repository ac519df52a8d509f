// @vitest-environment jsdom
/** Goods that the device knows before the back-end does: what the driver finds, scans or adds arrives where it belongs. */
import { expect, test } from 'vitest';
import { moment } from '../../core/date';
import type { Task } from '../../model/data/groupage/tasks';
import { taskLevels } from '../../model/data/taskLevel';
import type { GroupageVm } from '../groupageVm';
import { startRoad } from '../testing/startRoad';

const STOP = 'T4711-3';
const JOB = 'T4711-3-1';

async function startDay() {
  const { backend, startApp } = await startRoad();
  const app = await startApp();
  const { model } = app;
  const items = { deviceId: '1', branch: '12', tourNo: '4711', driverNo: '7' };
  await model.registration.change({ items });
  await model.requestGroupageServerData();
  await model.triggerDataTransmission();
  const { reports, dispatcher } = backend.state;
  return {
    ...app,
    backend,
    dispatcher,
    startApp,
    openStop: async (stop = STOP) => {
      const screen = app.open('stop');
      await screen.getData('tra', stop, taskLevels);
      await screen.beginProcessing();
      return screen;
    },
    /** All that drivers have added and reported, once all is sent. */
    hear: async () => {
      await model.triggerDataTransmission();
      expect(await model.repository.loadNextWebserviceTasks(9)).toEqual([]);
      return [...reports.added, ...reports.statuses].map((entry) =>
        [
          'value' in entry ? entry.value : 'added',
          entry.id.startsWith('ADDED-') ? entry.name : entry.id,
        ].join(' '),
      );
    },
  };
}

const find = (screen: GroupageVm, label: string): Task => screen.findBarcodeInData(label, 'uni')![0]!;

const register = async (screen: GroupageVm, label: string, parent = JOB): Promise<Task> => {
  const job = screen.data().getIdMap().job[parent]!;
  return (await screen.registerNewItem('uni', label, job, job.checkpoint))!;
};

async function deliver(screen: GroupageVm, ...tasks: Task[]): Promise<void> {
  for (const task of tasks) screen.setStatus(task, moment(), 'C50');
  await screen.saveData();
}

test('a package that is taken back leaves the other screens, and keeps nothing from the back-end', async () => {
  const { openStop, hear } = await startDay();
  const first = await openStop();
  await register(first, 'X1');
  const second = await openStop();
  expect(find(second, 'X1')).toBeDefined();
  await first.abortProcessing();
  await deliver(second, ...second.data().job()[0]!.unit().slice(-2));
  await second.endProcessing();
  expect(await hear()).toEqual(['C50 T4711-3-1-9', 'C50 T4711-3-1-10']);
});
