/**
 * The network, proxies and the storage fail at random, and the app is killed. Everything that the driver does arrives
 * once and in order, and only requests that the back-end has refused are saved as failed calls.
 */
import { gunzipSync } from 'fflate';
import { beforeEach, expect, test, vi } from 'vitest';
import { Refusal } from '../../../backend/refusal';
import { dayTour } from '../../../backend/tours';
import { createSqlitePlugin } from '../../../platform/testing/sqlite';
import { moment } from '../../core/date';
import { Container } from '../../core/dependencyInjection';
import { createRandom, listSeeds } from '../../core/testing/random';
import { ComObject } from '../data/comObject';
import { CoupleState } from '../data/coupleState';
import type { GroupageSet } from '../data/groupage/groupageSet';
import { makeSet } from '../data/groupage/testing/makeSet';
import { LoadingUnit } from '../data/loadingUnit';
import { LoadingUnitSet } from '../data/loadingUnitSet';
import { Message } from '../data/message';
import { MessageSet } from '../data/messageSet';
import { Registration } from '../data/registrationRecord';
import { Relation } from '../data/task/relation';
import { makeTourTasks } from '../data/testing/tourTasks';
import { KillableRun } from '../repository/testing/killableRun';
import { WebServiceClient } from '../webservice/client';
import { type Task, TaskType } from '../webservice/task/wsqTask';
import { AddGroupageServiceTask } from '../webservice/task/wsqTaskAddGroupageService';
import { AddTextMessageTask } from '../webservice/task/wsqTaskAddTextMessage';
import { CloseProcessingTask } from '../webservice/task/wsqTaskCloseProcessing';
import { OpenProcessingTask } from '../webservice/task/wsqTaskOpenProcessing';
import { SetCoupleStateTask } from '../webservice/task/wsqTaskSetCoupleState';
import { SetGroupageServiceStatusTask } from '../webservice/task/wsqTaskSetGroupageServiceStatus';
import { SetLoadingUnitStatusTask } from '../webservice/task/wsqTaskSetLoadingUnitStatus';
import { SetTextMessageStatusOrSynchronizationTask } from '../webservice/task/wsqTaskSetTextMessageStatusOrSynchronization';
import { SetVehicleCheckResultTask } from '../webservice/task/wsqTaskSetVehicleCheckResult';
import { createProcessing } from '../webservice/testing/createProcessing';
import { createWebService, make } from '../webservice/testing/requestTools';
import { sendFromNode } from '../webservice/testing/sendFromNode';
import { startQueue } from '../webservice/testing/startQueue';
import { startTestBackend } from '../webservice/testing/startTestBackend';
import type { HttpAnswer, HttpRequest } from '../webservice/transport';
import { setFull } from './testing/setFull';

const MINUTE = 60_000;
/**
 * Both operations get handlers of their own in the test back-end, so that it can refuse names that
 * begin with "!".
 */
const CHECK = 'VehicleCheck/json/SetVehicleCheckResultList';
const COUPLE = 'DeviceCombinationRecognition/json/SetCoupleStateWithNos';
/** Operations whose requests the queue may give up after a single refusal. They are not refused at random. */
const refusedOnce = /SetTextMessageStatus|SetGroupageServiceStatus/;

createWebService();
const registration = make(Registration, { deviceId: '4711' });
const addressee = new ComObject({ branch: '12' });

beforeEach(() => {
  // Timers stay real, because the requests and the storage need them. Moving the clock on
  // therefore does not fire the timeout of a pause in `Patience`; the next run finds by the clock
  // that the rest is over.
  vi.useFakeTimers({ toFake: ['Date', 'performance'] });
  return () => vi.useRealTimers();
});

const answer = (response: string): HttpAnswer => ({
  ...{ outcome: 'done', readyState: 4, status: 200, statusText: '', response },
});
/**
 * Status 0 means that no answer came. Whether the back-end has got the request depends on where
 * this is returned.
 */
const lost: HttpAnswer = { ...answer(''), outcome: 'error', status: 0 };
const FAILED = 500;
/**
 * A refusal comes with HTTP status 200 as well. Only the status name in the body tells it from a
 * success.
 */
const refuse = (StatusName: string) => answer(JSON.stringify({ ResponseData: { StatusName } }));

/**
 * Tells which answers do not count as a fault of the request. Status 0 and 503 are among them,
 * since others would fail in the same way. With status 200, the body must name one of the two
 * states and end with a brace, so that a page of HTML or a refusal is a fault.
 */
const isUseful = ({ status, response }: HttpAnswer): boolean =>
  status === 200
    ? /"StatusName":"(OK|UniqueRequestInProgress)".*}$/.test(String(response))
    : status !== FAILED;

/** The connection between the device and the back-end. */
class Connection {
  /**
   * While it is closed, nothing gets through. While it is bad, `disturb` decides about each
   * request that has an id.
   */
  state: 'open' | 'bad' | 'closed' = 'open';
  /** A gateway blocks requests that contain this text. */
  blockedText?: string;
  /** How often each request was refused or got an unreadable answer, by its id. */
  private readonly faults = new Map<string, number>();
  /** When each request first reached the back-end, by its id. */
  private readonly arrivals = new Map<string, number>();

  constructor(private readonly random: () => number) {}

  /**
   * An arrow function, because it is handed over as the client's transport without its object and
   * still needs `this`.
   */
  readonly send = async (request: HttpRequest): Promise<HttpAnswer> => {
    const { body = '' } = request;
    const text = typeof body === 'string' ? body : new TextDecoder().decode(gunzipSync(body));
    const id: string | undefined = JSON.parse(text).RequestBasisData.UniqueRequestId;
    // This comes before the look at the id, so that requests without one are lost as well. Nothing
    // is counted here: the request is not to blame.
    if (this.state === 'closed' || (this.blockedText && text.includes(this.blockedText))) return lost;
    // Faults and arrivals are kept by id, so a request without one is never disturbed.
    if (!id) return sendFromNode(request);
    // A name such as "~7" stands in the JSON right after a quotation mark. Such a request never
    // reaches the back-end.
    const isEndless = text.includes('"~');
    const result = isEndless
      ? refuse('UniqueRequestInProgress')
      : await (this.state === 'open' ? sendFromNode(request) : this.disturb(request, id));
    // `isUseful` accepts an answer that the work is in progress, but the queue counts it once the
    // work has taken too long. An endless request therefore has to be counted here, or its tries
    // would exceed its faults.
    if (isEndless || !isUseful(result)) this.faults.set(id, this.countFaults(id) + 1);
    return result;
  };

  countFaults(id: string | null): number {
    return this.faults.get(id!) ?? 0;
  }

  private async disturb(request: HttpRequest, id: string): Promise<HttpAnswer> {
    // Read before anything is delivered, so it tells whether an earlier attempt has arrived, not
    // this one.
    const arrival = this.arrivals.get(id);
    const deliver = () => {
      // Only the first arrival sets the time. If a request arrives at minute 0, a repetition at
      // minute 3 may be told that the work is in progress, but one at minute 6 is not.
      if (arrival === undefined) this.arrivals.set(id, Date.now());
      return sendFromNode(request);
    };
    const choice = Math.floor(this.random() * 9);
    if (choice === 0) return { ...lost, outcome: 'done', status: 503 };
    // A server fails after the back-end has processed the request.
    if (choice === 8 && arrival === undefined)
      return deliver().then(() => ({ ...answer(''), status: FAILED }));
    // For 1 and 2 the back-end has the request, but the device does not know it and sends it
    // again. This shows whether repeated requests are processed once.
    if (choice < 3) return deliver().then(() => lost);
    // The back-end works on the request for some minutes.
    if (arrival !== undefined && Date.now() - arrival < 5 * MINUTE && this.random() < 0.8)
      return refuse('UniqueRequestInProgress');
    // Each request has at most three faults. After the fourth, the queue would give it up, although it may have
    // arrived.
    if (choice > 5 || this.countFaults(id) >= 3) return deliver();
    if (choice === 3) return answer('<html>');
    // Refused only if it has not arrived before. Otherwise the queue could save a request as
    // failed although the back-end has processed it, and the comparison at the end would not hold.
    if (choice === 4 && arrival === undefined && !refusedOnce.test(request.url)) return refuse('InvalidData');
    // Here the request is processed, but the end of its answer is cut off, so the device cannot
    // read it.
    const { response } = await deliver();
    return answer(String(response).slice(0, -9));
  }
}

/** A driver who does one thing after the other. */
class Driver {
  /**
   * Everything that the back-end has to know at the end of the day, by name. A name begins with "#" if the back-end
   * accepts it, with "!" if it refuses it, and with "~" if it never finishes the request.
   */
  readonly done = {
    checks: [] as string[],
    trailers: [] as string[],
    units: [] as string[],
    messages: [] as string[],
    statuses: {} as Record<string, string[]>,
    refused: [] as string[],
    openWork: 0,
  };
  private readonly tour: GroupageSet;
  private added = 0;
  /**
   * Shared by all actions and raised even if storing fails, so no number is used twice.
   */
  private count = 0;

  constructor(private readonly random: () => number) {
    this.tour = makeSet(['J1-U1', 'J2-U2', 'J3-U3', 'J9-U9'], makeTourTasks([dayTour]));
    for (const id of ['J1', 'J2', 'J3', 'J9']) this.tour.addRelTraJob(new Relation('T4711-1', id));
  }

  /**
   * Makes a new name, which the back-end accepts or not at random. `note` has to be called once the request is stored.
   */
  private name(accepted: string[]): [name: string, note: () => unknown] {
    // Eight of ten names are accepted, and one each is refused or never finished. A random number
    // of 0.15 gives index 1, which is "~".
    const mark = '!~########'[Math.floor(this.random() * 10)];
    const name = `${mark}${++this.count}`;
    return [name, () => (mark === '#' ? accepted : this.done.refused).push(name)];
  }

  /** Each action returns its tasks, and a function that notes them once they are stored. */
  readonly actions: (() => [tasks: Task[], note: () => unknown])[] = [
    () => {
      const [Plate, note] = this.name(this.done.checks);
      return [[new SetVehicleCheckResultTask({ params: { Reqdata: { Plate } } })], note];
    },
    () => {
      const [trailerNo, note] = this.name(this.done.trailers);
      return [[SetCoupleStateTask.create([make(CoupleState, { action: 'ADD', trailerNo })])], note];
    },
    () => {
      const status = `#${++this.count}`;
      const set = new LoadingUnitSet();
      set.addLoadingUnit(make(LoadingUnit, { equipmentId: 'WB7', currentStatus: status }), 'INVENTORY_HUB');
      return [[SetLoadingUnitStatusTask.create(set, registration)], () => this.done.units.push(status)];
    },
    () => {
      const message = make(Message, { messageId: `#${++this.count}`, subject: 'Stau' });
      const set = new MessageSet();
      set.addMessage(message);
      // This task is created while the message is unread, the next one after it was read. In the
      // end the back-end must have the message with its flag, as in "#5 READ".
      const writing = AddTextMessageTask.create(set);
      message.currentStatus.read = true;
      const mark = SetTextMessageStatusOrSynchronizationTask.create(set, registration);
      return [[writing, mark], () => this.done.messages.push(`${message.messageId} READ`)];
    },
    () => {
      if (this.added === 3) return [[], () => undefined];
      const work = createProcessing(this.tour, {}, [`J${this.added + 1}`]);
      // The count goes up only when the task is stored. If that fails, the next attempt adds the
      // same job.
      return [[AddGroupageServiceTask.create([work], addressee, 'Ada', moment())], () => this.added++];
    },
    () => {
      // A job gets statuses only after the task that adds it was stored. With two added, the list
      // ends with J1 and J2, and J3 is left out.
      const ids = ['T4711-1', 'T4711-2', 'J9', 'J1', 'J2', 'J3'].slice(0, 3 + this.added);
      const id = ids[Math.floor(this.random() * ids.length)]!;
      // J9 was never added at the back-end, which refuses its statuses.
      const value = `${id === 'J9' ? '!' : '#'}${++this.count}`;
      const { refused, statuses } = this.done;
      const work = createProcessing(this.tour, { [id]: { value } });
      const list = id === 'J9' ? refused : (statuses[id] ?? []);
      return [
        [SetGroupageServiceStatusTask.create([work], null, registration)],
        () => {
          list.push(value);
          // A new list is entered only now. If storing failed, an empty list would remain, which
          // the back-end's statuses could not match.
          if (id !== 'J9') statuses[id] = list;
        },
      ];
    },
    () => {
      const { openWork } = this.done;
      const tours = this.tour.pro();
      const task = openWork
        ? CloseProcessingTask.create(tours)
        : OpenProcessingTask.create(registration, [addressee], tours);
      return [
        [task],
        () => {
          this.done.openWork = 1 - openWork;
        },
      ];
    },
  ];
}

test.each(listSeeds(8))(
  'all work arrives once and in order on random day %i',
  async (seed) => {
    // The driver, the connection and the choice of steps draw from one generator, so one more call
    // anywhere changes the rest of the day.
    const random = createRandom(seed);
    const pick = <Element>(list: readonly Element[]) => list[Math.floor(random() * list.length)]!;
    const accepted = { checks: [] as string[], trailers: [] as string[] };
    const accept = (list: string[], name: string) => {
      if (name.startsWith('!')) throw new Refusal('InvalidData');
      list.push(name);
      return {};
    };
    const backend = await startTestBackend({
      [CHECK]: ({ parameters }) => accept(accepted.checks, parameters.Reqdata.Plate),
      [COUPLE]: ({ parameters }) => accept(accepted.trailers, parameters.Reqdata[0].VehicleNo2),
    });
    const { state } = backend;
    const connection = new Connection(random);
    Container.get(WebServiceClient).transport = connection.send;
    const driver = new Driver(random);
    // Made once for the day, so that what is stored outlives each restart of the app.
    const plugin = createSqlitePlugin();
    const failed: unknown[][] = [];
    const start = async () => {
      const killable = new KillableRun(plugin);
      const run = await startQueue(killable.plugin);
      run.model.failedCalls = failed;
      return { ...run, killable };
    };
    let app = await start();
    let isFull = false;
    const unitsThere = () =>
      (state.entries['LoadingUnit/json/SetLoadingStatusUnit'] ?? []).map(
        (unit) => (unit as { StatusElement: { Value: string } }).StatusElement.Value,
      );

    const act = async () => {
      const [tasks, note] = pick(driver.actions)();
      // Work may be turned away only while the storage is full. It is not noted then, so nobody
      // expects it at the back-end.
      await app.queue.enqueue(tasks).then(note, () => expect(isFull).toBe(true));
    };
    const send = () => app.queue.run().catch(() => undefined);
    // A step is drawn evenly from this list, so repeated entries are more likely. Waits of up to
    // 40 minutes can exceed the half hour after which others go round a silent request.
    const steps: (() => unknown)[] = [
      ...[act, act, act, act, send, send, send, send],
      ...[2, 2, 2, 40].map((most) => async () => {
        await send();
        vi.advanceTimersByTime(random() * most * MINUTE);
      }),
      () => {
        connection.blockedText = pick(['WB7', 'Stau', '"J1"', undefined]);
      },
      () => {
        connection.state = pick(['open', 'bad', 'bad', 'bad', 'closed']);
      },
      async () => {
        const isAnswered = await app.queue.run(TaskType.SetLoadingUnitStatus).then(
          () => true,
          () => false,
        );
        // If the run for this type succeeds, every status stored so far must have arrived, in
        // order. A failed run proves nothing.
        if (isAnswered) expect(unitsThere()).toEqual(driver.done.units);
      },
      async () => {
        if (isFull) await setFull(app.repository, false);
        // A full storage is always freed first, so it is never full for two of these steps in a
        // row.
        isFull = !isFull && random() < 0.5;
        if (isFull) await setFull(app.repository, true);
      },
      async () => {
        await app.killable.survives(Math.floor(random() * 20), send);
        await app.killable.survives(0, async () => undefined);
        // The connection and the driver live on, so faults are counted across restarts, while the
        // app forgets its pauses.
        app = await start();
      },
    ];
    for (let step = 0; step < 150; step++) {
      await pick(steps)();
      // The queue must not count more tries than there were faults. A request that was only lost,
      // however often, has none and must still have all its tries.
      for (const { uniqueRequestId, sendTries } of await app.waiting())
        expect(sendTries).toBeLessThanOrEqual(connection.countFaults(uniqueRequestId));
    }

    Object.assign(connection, { state: 'open', blockedText: undefined });
    if (isFull) await setFull(app.repository, false);
    // Five minutes outlast any pause and are enough for an endless request to be counted as stuck.
    // The limit ends the loop if something never leaves the queue.
    for (let runs = 0; runs < 99 && (await app.waiting()).length > 0; runs++) {
      await send();
      vi.advanceTimersByTime(5 * MINUTE);
    }
    const statuses: Driver['done']['statuses'] = {};
    for (const { id, value } of state.reports.statuses) {
      // The back-end's id of an added job has a prefix: "ADDED-J1" is the driver's J1.
      const name = id.replace('ADDED-', '');
      statuses[name] = [...(statuses[name] ?? []), value];
    }
    const { messages } = state.mailbox;
    // A failed call without a name of the driver becomes "other", and an accepted name among the
    // failed calls stays visible. Either makes the comparison fail.
    const known: Driver['done'] = {
      checks: accepted.checks.sort(),
      trailers: accepted.trailers,
      units: unitsThere(),
      messages: messages
        .slice(1)
        .map(({ MessageId, flags }) => [MessageId, ...flags].join(' '))
        .sort(),
      statuses,
      refused: failed.flatMap((call) => JSON.stringify(call).match(/[#!~]\d+/g) ?? ['other']).sort(),
      openWork: state.reports.processings.size,
    };
    const { done } = driver;
    // The order of these three is not compared. Trailers, units and the statuses of each id stay
    // unsorted, so they must have arrived in the order of the driver's work.
    for (const list of [done.checks, done.messages, done.refused]) list.sort();
    expect(known).toEqual(done);
  },
  300_000,
);
