/*
 * Runs the queue against a test back-end and a SQLite database, and checks which requests arrive,
 * in which order, and what stays stored. Failures are prepared per operation before a run, and
 * `accepted` collects the plates for which the handler of the checks was called. A restart of the
 * app is simulated by a second `startQueue` with the same plugin: the database survives, while
 * everything the old queue kept in memory is gone. `accepted` and `backend` are shared by the
 * tests and renewed before each one.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Backend } from '../../../backend/backend';
import { dayTour } from '../../../backend/tours';
import { createSqlitePlugin } from '../../../platform/testing/sqlite';
import { Container } from '../../core/dependencyInjection';
import { WebServiceError } from '../../core/errors';
import { ComObject } from '../data/comObject';
import { Registration } from '../data/registrationRecord';
import { makeTourTasks } from '../data/testing/tourTasks';
import { sql } from '../repository/sql';
import { KillableRun } from '../repository/testing/killableRun';
import { taskClasses } from '../webservice/task/taskClasses';
import { type Task, TaskType } from '../webservice/task/wsqTask';
import { CloseProcessingTask } from '../webservice/task/wsqTaskCloseProcessing';
import { OpenProcessingTask } from '../webservice/task/wsqTaskOpenProcessing';
import { SetVehicleCheckResultTask } from '../webservice/task/wsqTaskSetVehicleCheckResult';
import { make } from '../webservice/testing/requestTools';
import { startQueue } from '../webservice/testing/startQueue';
import { startTestBackend } from '../webservice/testing/startTestBackend';
import { WebService } from '../webservice/webservice';
import { setFull } from './testing/setFull';

const CHECK = 'VehicleCheck/json/SetVehicleCheckResultList';

/** The plates of the checks that the back-end has accepted, in their order. */
let accepted: string[];
let backend: Backend;

beforeEach(async () => {
  accepted = [];
  backend = await startTestBackend({
    [CHECK]: ({ parameters }) => {
      accepted.push(parameters.Reqdata.Plate);
      return {};
    },
  });
});
// Runs after a failed test as well, so that a fake clock cannot leak into the next test.
afterEach(() => {
  vi.useRealTimers();
});

const check = (Plate: string) => new SetVehicleCheckResultTask({ params: { Reqdata: { Plate } } });
/**
 * Counts the requests that reached the back-end, including refused ones. Comparing it with
 * `accepted` separates attempts from successes.
 */
const countChecks = () => backend.requests.filter(({ operation }) => operation === CHECK).length;
/**
 * Covers requests of all operations. Repeated sends of one check must add nothing to the set of
 * ids, because the id is how the back-end can recognise a repetition.
 */
const sentIds = () => backend.requests.map(({ parameters }) => parameters.RequestBasisData.UniqueRequestId);

// `enqueue` begins a run by itself but does not wait for it. The explicit `run` either shares a
// run that has not begun yet or is chained behind the current one, so after it nothing is in
// progress.
test('stored checks are sent in their order, and the queue is empty afterwards', async () => {
  const { queue, waiting } = await startQueue();
  await Promise.all([queue.enqueue(check('A')), queue.enqueue(check('B')), queue.enqueue(check('C'))]);
  await queue.run();
  expect(accepted).toEqual(['A', 'B', 'C']);
  expect(await waiting()).toEqual([]);
});

test('a check arrives exactly once, wherever the app is killed', async () => {
  // Each round allows one more call of the database than the round before, on a new database. The
  // loop needs no upper limit: it ends with the first round in which the app is not killed.
  for (let callsToLive = 1; ; callsToLive++) {
    const plugin = createSqlitePlugin();
    const run = new KillableRun(plugin);
    const { queue } = await startQueue(run.plugin);
    accepted = [];
    const survived = await run.survives(callsToLive, async () => {
      await queue.enqueue(check('A'));
      await queue.run();
    });
    // The first call of the database stores the check. Before that, the driver has got no confirmation.
    const next = await startQueue(plugin);
    await next.queue.run();
    // `callsToLive` stands on both sides just so that a failed comparison shows in which round it
    // happened.
    expect([callsToLive, accepted, await next.waiting()]).toEqual([callsToLive, ['A'], []]);
    if (survived) break;
  }
});

test('a check arrives exactly once although answers to it are lost', async () => {
  const { queue, repository, waiting } = await startQueue();
  backend.prepare(CHECK, { lost: 'half' });
  backend.prepare(CHECK, { httpStatus: 503 });
  backend.prepare(CHECK, { statusName: 'UniqueRequestInProgress' });
  // Stored through the repository, because `enqueue` would begin a run of its own, and that run
  // would use up one of the three prepared failures.
  await repository.saveWebserviceTask(TaskType.SetVehicleCheckResult, check('A').parameters);
  for (let attempt = 1; attempt <= 3; attempt++) {
    await expect(queue.run()).rejects.toBeInstanceOf(WebServiceError);
    // None of these failures counts as a refusal, so `sendTries` stays 0 and no pause begins. That
    // is why the next round can send again at once.
    expect(await waiting()).toMatchObject([{ sendTries: 0 }]);
  }
  await queue.run();
  expect(accepted).toEqual(['A']);
  expect(new Set(sentIds()).size).toBe(1);
});

test('the back-end has enough time for each check, even if a check reuses a row id', async () => {
  // Fakes just the clocks. `setTimeout` stays real, so code that waits for a timer still
  // continues.
  vi.useFakeTimers({ toFake: ['Date', 'performance'] });
  const { queue, repository, waiting } = await startQueue();
  for (const plate of ['A', 'B']) {
    await repository.saveWebserviceTask(TaskType.SetVehicleCheckResult, check(plate).parameters);
    backend.prepare(CHECK, { statusName: 'UniqueRequestInProgress' });
    await expect(queue.run()).rejects.toBeInstanceOf(WebServiceError);
    expect(await waiting()).toMatchObject([{ dbId: 1, sendTries: 0 }]);
    await queue.run();
    // Six minutes exceed the five for which a request may be in progress. If the second check took
    // over the start time of the first, which had the same row id, 6 - 0 >= 5 would make its first
    // report a refusal, and `sendTries` would be 1 instead of 0.
    vi.advanceTimersByTime(6 * 60_000);
  }
  expect(accepted).toEqual(['A', 'B']);
});

test('a check arrives although the back-end never finishes the two requests before it', async () => {
  vi.useFakeTimers({ toFake: ['Date', 'performance'] });
  const { queue, repository } = await startQueue();
  for (const operation of ['RegisterToDevice', 'SetActivityStatus'])
    backend.prepare(operation, { statusName: 'UniqueRequestInProgress' }, Number.POSITIVE_INFINITY);
  for (const type of [TaskType.RegisterToDevice, TaskType.SetActivityStatus])
    await repository.saveWebserviceTask(type, { params: { Reqdata: { Activities: [] } } });
  await queue.enqueue(check('A'));
  // Nine runs, from minute 0 to minute 40. Reports of work in progress begin to count as refusals
  // at minute 5, and a request is given up at the fourth refusal, so this takes until minute 20 at
  // the earliest. A step of five minutes outlasts any pause. Runs may reject on the way, which is
  // expected here.
  for (let minutes = 0; minutes <= 40; minutes += 5) {
    await queue.run().catch(() => undefined);
    vi.advanceTimersByTime(5 * 60_000);
  }
  expect(accepted).toEqual(['A']);
});

test('a refusal pauses the queue, and the fourth one saves the check as a failed call', async () => {
  const plugin = createSqlitePlugin();
  vi.useFakeTimers({ toFake: ['Date', 'performance'] });
  let { queue, model, waiting } = await startQueue(plugin);
  backend.prepare(CHECK, { statusName: 'InvalidData' }, 4);
  await queue.enqueue(check('A'));
  for (let tries = 1; tries <= 3; tries++) {
    // `enqueue` has already begun a run in the first round. Whether this call shares it or comes
    // after it makes no difference: during the pause, `checkPause` throws the same refusal again.
    await expect(queue.run()).rejects.toMatchObject({ info: { statusName: 'InvalidData' } });
    // During the pause, a run rejects without sending, and a synchronous send is stored for later.
    await expect(queue.run()).rejects.toBeInstanceOf(WebServiceError);
    // The send fails in `sendAll`, before `sendNow` generates an id. The check is therefore stored
    // with `uniqueRequestId` null, which the expectation on the waiting rows relies on.
    if (tries === 1)
      await expect(queue.enqueue(check('B'), true, true)).rejects.toBeInstanceOf(WebServiceError);
    expect(countChecks()).toBe(tries);
    expect(await waiting()).toMatchObject([{ sendTries: tries }, { uniqueRequestId: null }]);
    // The pause ends with a restart, or after five minutes.
    if (tries === 2) ({ queue, model, waiting } = await startQueue(plugin));
    else vi.advanceTimersByTime(5 * 60_000);
  }
  // The row has 3 tries, and 3 + 1 reaches the limit of 4. The first check leaves the queue
  // without a further pause, so the same run goes on to the second one.
  await queue.run();
  expect(model.failedCalls).toMatchObject([
    ['VehicleCheck/json', 'SetVehicleCheckResultList', { Reqdata: { Plate: 'A' } }],
  ]);
  expect(accepted).toEqual(['B']);
  expect(await waiting()).toEqual([]);
});

test('the queue goes on by itself after the pause for a refused check', async () => {
  // Kept before the spy is installed, since the replacement would otherwise call itself.
  const wait = setTimeout;
  // Matches the range of `beginPause`: (1 + 4 * random) minutes, with random from 0 to below 1.
  // Such timers fire after 1 ms, and others, like those used for polling, keep their length.
  const isPause = (length: number) => length >= 60_000 && length < 300_000;
  const timers = vi
    .spyOn(globalThis, 'setTimeout')
    .mockImplementation(((callback: () => void, length = 0) =>
      wait(callback, isPause(length) ? 1 : length)) as typeof setTimeout);
  const { queue } = await startQueue();
  backend.prepare(CHECK, { statusName: 'InvalidData' }, 4);
  // The test never calls `run`. After the first refusal, only the timer of the pause can start the
  // next attempt, and it has to do so after three refusals before the second check gets its turn.
  await queue.enqueue([check('A'), check('B')]);
  await expect.poll(() => accepted).toEqual(['B']);
  timers.mockRestore();
});

test('a refused check stays stored if it cannot be saved as a failed call', async () => {
  const { queue, model, repository, waiting } = await startQueue();
  model.saveFailedWebserviceCall = () => Promise.reject(new Error('disk full'));
  await repository.saveWebserviceTask(TaskType.SetVehicleCheckResult, check('A').parameters);
  // With three tries stored, the prepared refusal is the fourth one and leads straight to saving
  // the failed call. The row may be deleted only once that has worked; otherwise the driver's
  // entry would be lost.
  await repository.saveSendTriesToWebserviceTask(1, 3);
  backend.prepare(CHECK, { statusName: 'InvalidData' });
  await expect(queue.run()).rejects.toThrow('disk full');
  expect(await waiting()).toHaveLength(1);
});

test('every check that waits on a full device arrives exactly once', async () => {
  const plugin = createSqlitePlugin();
  const offline = await startQueue(plugin);
  backend.prepare(CHECK, { httpStatus: 503 });
  await offline.queue.enqueue([check('A'), check('B'), check('C')]);
  await expect.poll(countChecks).toBe(1);

  const run = await startQueue(plugin);
  await setFull(run.repository, true);
  await run.queue.run();
  await run.queue.run();
  // One request failed with 503, then three were accepted: 1 + 3 = 4. Their rows cannot be
  // deleted, but the queue remembers in memory that they are accepted, so the second run sends
  // nothing.
  expect([countChecks(), (await run.waiting()).length]).toEqual([4, 3]);

  const next = await startQueue(plugin);
  await next.queue.run();
  await setFull(next.repository, false);
  await next.queue.run();
  // The restart loses that memory, so the three checks are sent again: 4 + 3 = 7. They carry their
  // stored ids, hence 3 different ones, and `accepted` gets no duplicates. Once the device has
  // space, the last run removes the rows without sending.
  expect([countChecks(), new Set(sentIds()).size, await next.waiting()]).toEqual([7, 3, []]);
  expect(accepted).toEqual(['A', 'B', 'C']);
});

test.each([false, true])(
  'a processing that was opened on a full device is closed after a restart (the driver waited for it: %s)',
  async (isSync) => {
    const registration = make(Registration, { deviceId: '4711' });
    const tours = makeTourTasks([dayTour]).pro();
    const plugin = createSqlitePlugin();
    const { queue, repository } = await startQueue(plugin);
    await setFull(repository, true, ['webservice_data']);
    const opening = OpenProcessingTask.create(registration, [new ComObject({ branch: '12' })], tours);
    await (isSync ? queue.enqueue(opening, true) : queue.enqueue(opening));
    await queue.run();
    expect(backend.state.reports.processings.size).toBe(1);
    await setFull(repository, false, ['webservice_data']);
    // An unrelated task gives the queue a reason to run again, now that the table accepts changes.
    // Values of the opening that were held in memory have to be stored by then, or the restarted
    // queue could not close the processing.
    await queue.enqueue(check('A'));
    await queue.run();

    const next = await startQueue(plugin);
    await next.queue.enqueue(CloseProcessingTask.create(tours));
    await next.queue.run();
    expect([backend.state.reports.processings.size, next.queue.getDataKeys()]).toEqual([0, []]);
  },
);

test('a refused check on a full device does not block the next one', async () => {
  const run = await startQueue();
  // The ids are given while the device still has space.
  for (const plate of ['A', 'B'])
    await run.repository.saveWebserviceTask(TaskType.SetVehicleCheckResult, check(plate).parameters, plate);
  await setFull(run.repository, true);
  backend.prepare(CHECK, { statusName: 'InvalidData' });
  // The refusal cannot be recorded, which raises an error of the database. `canBeOvertaken` lets
  // other requests pass in that case, so the second check is sent before the run rejects.
  await expect(run.queue.run()).rejects.toThrow('full');
  expect(accepted).toEqual(['B']);
});

const HEARTBEAT = 'Auth/json/Heartbeat';

test('a device that may do everything except send checks does not repeat them without a pause', async () => {
  backend = await startTestBackend({}, { authenticated: true });
  const webService = Container.get(WebService);
  webService.setDeviceId('4711');
  await webService.generateDeviceAuthentication();
  const { queue, waiting } = await startQueue();
  const runs: Promise<unknown>[] = [];
  // Runs the queue after every new authentication, as the app does.
  const listener = webService.onAuthenticationStateChanged((state) => {
    if (state === 'authenticated') runs.push(queue.run().catch((error) => error));
  });
  backend.prepare(CHECK, { statusName: 'AuthentificationError' }, Number.POSITIVE_INFINITY);
  await queue.enqueue(check('A'));
  await expect(queue.run()).rejects.toThrow('AUTHENTICATION_ERROR');
  // Waiting for one run can lead to another authentication, which appends a further run. The loop
  // reads the length anew each time and so includes it, unlike `Promise.all`.
  for (let index = 0; index < runs.length; index++) await runs[index];
  expect(runs.length).toBeGreaterThan(2);
  expect(await waiting()).toMatchObject([{ sendTries: 1 }]);
  expect(countChecks()).toBe(3);

  // Now the heartbeat fails too, so the request is not at fault and its tries stay at 0.
  backend.prepare(HEARTBEAT, { statusName: 'AuthentificationError' }, Number.POSITIVE_INFINITY);
  const next = await startQueue();
  await next.queue.enqueue(check('A'));
  await expect(next.queue.run()).rejects.toThrow('AUTHENTICATION_ERROR');
  expect(await next.waiting(), 'the device itself is refused').toMatchObject([{ sendTries: 0 }]);
  listener.dispose();
});

test('an unreadable task is saved as a failed call, and the tasks behind it are sent', async () => {
  const { queue, model, repository, waiting } = await startQueue();
  for (const text of ['{"params":', 'null', '{}'])
    await repository.write(
      sql`INSERT INTO webservice_queue (task_type, parameters, send_tries)
        VALUES (${TaskType.SetVehicleCheckResult}, ${text}, 3)`,
    );
  await queue.enqueue(check('A'));
  await queue.run();
  expect(model.failedCalls).toEqual(
    ['{"params":', 'null', '{}'].map((Parameters) => [
      'WebserviceQueue',
      'setVehicleCheckResult',
      { Parameters },
    ]),
  );
  expect(accepted).toEqual(['A']);
  expect(await waiting()).toEqual([]);
});

test('an incomplete answer counts as a refusal, and does not block other requests', async () => {
  const REGISTER = 'Registration/json/RegisterToDevice';
  const plugin = createSqlitePlugin();
  const { queue, repository, waiting } = await startQueue(plugin);
  backend.prepare(REGISTER, { answer: {} }, 2);
  const parameters = { params: { Reqdata: { Vehicle: 1 } }, dbId: 1 };
  await repository.saveWebserviceTask(TaskType.RegisterToDevice, parameters);
  await queue.run();
  expect(await waiting()).toMatchObject([{ sendTries: 1 }]);
  await repository.saveSendTriesToWebserviceTask(1, 3);

  const next = await startQueue(plugin);
  await next.queue.enqueue(check('A'));
  await next.queue.run();
  expect(next.model.failedCalls).toMatchObject([
    ['Registration/json', 'RegisterToDevice', { Reqdata: { Vehicle: 1 } }],
  ]);
  expect(accepted).toEqual(['A']);
});

test('tasks with photos are merged only up to a size that can be sent during a short reception', async () => {
  const ACTIVITY = 'Activities/json/SetActivityStatus';
  const { queue, repository } = await startQueue();
  const activity = { AddInfo: { Photo: 'x'.repeat(400_000) } };
  for (let count = 0; count < 5; count++)
    await repository.saveWebserviceTask(TaskType.SetActivityStatus, {
      params: { Reqdata: { Activities: [activity] } },
    });
  await queue.run();
  const sent = backend.requests.filter(({ operation }) => operation === ACTIVITY);
  // Two photos make 800,000 characters and still fit; a third would make 1,200,000 and begins the
  // next request.
  expect(sent.map(({ parameters }) => parameters.Reqdata.Activities.length)).toEqual([2, 2, 1]);
});

test('tasks and the notes about them are stored together or not at all', async () => {
  const { queue, repository, waiting } = await startQueue();
  const note = sql`INSERT INTO persistant_data (name, value) VALUES (${'handedOver'}, ${'1'})`;
  const broken = sql`INSERT INTO missing_table (name) VALUES (${'handedOver'})`;
  // The valid note comes before the broken statement, so it would remain if the transaction were
  // not rolled back.
  await expect(queue.enqueue([check('A'), check('B')], [note, broken])).rejects.toThrow();
  expect([await repository.loadPersistantData('handedOver'), await waiting()]).toEqual([undefined, []]);
  await queue.enqueue([check('A'), check('B')], [note]);
  await queue.run();
  expect([await repository.loadPersistantData('handedOver'), accepted]).toEqual(['1', ['A', 'B']]);
});

test('a synchronous send follows all stored tasks, and no two sends overlap', async () => {
  const { queue } = await startQueue();
  let running = 0;
  const order: string[] = [];
  const task = (name: string) =>
    Object.assign(check(name), {
      execute: async () => {
        expect(++running).toBe(1);
        await new Promise((resolve) => setTimeout(resolve, 5));
        running--;
        order.push(name);
        return name;
      },
    }) as unknown as Task<object, string>;
  // All four calls are made before any work begins. The second `run` therefore finds the first
  // still waiting and shares its result, while the two sends queue up behind it in their order.
  const results = [queue.run(), queue.enqueue(task('A'), true), queue.run(), queue.enqueue(task('B'), true)];
  await queue.enqueue(check('stored'));
  expect(await Promise.all(results)).toEqual([undefined, 'A', undefined, 'B']);
  expect(order).toEqual(['A', 'B']);
  expect(accepted).toEqual(['stored']);
});

test('real checks are sent in training mode, and checks from practice are never sent', async () => {
  const { queue, model, repository } = await startQueue();
  await repository.saveWebserviceTask(TaskType.SetVehicleCheckResult, check('real').parameters);
  model.isTraining = true;
  // The mode is fixed when the task is stored, so leaving training mode before the next run does
  // not turn it into a real check.
  await queue.enqueue(check('practice'));
  model.isTraining = false;
  await queue.run();
  expect(accepted).toEqual(['real']);
});

test('small tasks of one type and mode are merged, unless one of them has been tried', async () => {
  class ListTask extends SetVehicleCheckResultTask {
    override merge(next: Task) {
      const lists = [this, next as ListTask].map((task) => task.parameters.params.Reqdata.Plate);
      const Plate = lists.join('');
      return Plate.length > 4 ? undefined : new ListTask({ params: { Reqdata: { Plate } } });
    }
    override async executeTrainingMode() {
      accepted.push(`practice ${this.parameters.params.Reqdata.Plate}`);
    }
  }
  const original = taskClasses[TaskType.SetVehicleCheckResult];
  taskClasses[TaskType.SetVehicleCheckResult] = () => ListTask;
  const { queue, repository } = await startQueue();
  const store = (Plate: string, id?: string, _trainingMode?: boolean) =>
    repository.saveWebserviceTask(
      TaskType.SetVehicleCheckResult,
      { params: { Reqdata: { Plate } }, _trainingMode },
      id,
    );
  await store('tried', 'R0');
  for (const text of ['a', 'b', 'cd', 'e']) await store(text);
  for (const text of ['f', 'g']) await store(text, undefined, true);
  await queue.run();
  // "ab" and "cd" give 4 characters, which is allowed, and "e" would be the fifth. "ef" would be
  // short enough, but the modes differ.
  expect(accepted).toEqual(['tried', 'abcd', 'e', 'practice fg']);
  taskClasses[TaskType.SetVehicleCheckResult] = original;
});

test('a task of another app version stays stored if it is unknown, and the check behind it is sent', async () => {
  const { queue, repository, waiting } = await startQueue();
  await repository.saveWebserviceTask('ofAnotherVersion', {});
  await queue.enqueue(check('A'));
  await queue.run();
  expect(accepted).toEqual(['A']);
  const [row] = await waiting();
  expect(row).toMatchObject({ taskType: 'ofAnotherVersion' });
  expect(() => queue.createTask(row!)).toThrow('Unknown task type');
});

test('values that tasks keep for later ones survive a restart', async () => {
  const plugin = createSqlitePlugin();
  const { queue } = await startQueue(plugin);
  await queue.setData({ 'refId.1': 'a', 'refId.2': { b: 1 }, 'refId.3': undefined });
  queue.forget(['refId.1', 'refId.4']);
  // `forget` returns no promise to wait for. The run that follows gives the queue the occasion to
  // bring the stored values up to date, whereas `removeData` below is awaited and needs no run.
  await queue.enqueue(check('A'));
  await queue.run();
  const next = (await startQueue(plugin)).queue;
  expect(next.getDataKeys()).toEqual(['refId.2', 'refId.3']);
  expect(next.getData('refId.2')).toEqual({ b: 1 });
  await next.removeData(['refId.2']);
  expect((await startQueue(plugin)).queue.getDataKeys()).toEqual(['refId.3']);
});
