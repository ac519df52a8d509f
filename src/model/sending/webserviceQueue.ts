import { Container, Inject, Service } from '../../core/dependencyInjection';
import { SQLError, WebServiceError } from '../../core/errors';
import { ignoreError } from '../../core/ignoreError';
import { listOf, type OneOrMore } from '../../core/oneOrMore';
import { readSafely } from '../../core/readSafely';
import { elapsedTime } from '../../core/time';
import { whileBusy } from '../../core/whileBusy';
import type { LogValues } from '../../device/logRecord';
import { Reporting, ReportingLevel } from '../../device/reporting';
import type { Repository } from '../repository/repository';
import type { Sql } from '../repository/sql';
import {
  deletionOfWebserviceData,
  deletionOfWebserviceTask,
  replacementOfWebserviceTask,
  storageOfWebserviceData,
  unansweredSince,
  type WebserviceTaskRow,
} from '../repository/webserviceQueueData';
import { KeptValues } from '../webservice/task/keptValues';
import { createTask, isReadable, mergeRows, storedCall, toRow } from '../webservice/task/storedTask';
import { taskClasses } from '../webservice/task/taskClasses';
import type { Call, Task, TaskType } from '../webservice/task/wsqTask';
import { LeftBehind, restsAlone } from './goingRound';
import { failsForAll, failsOnDevice, isInProgress, isOutcomeOpen, mayBeDone } from './requestFailure';

/** What the queue needs of the central model. */
export interface QueueModel {
  getRepository(): Repository;
  generateUniqueId(): string;
  isTrainingModeEnabled(): boolean;
  /** Fails unless the back-end works and accepts the device. */
  heartbeat(): Promise<unknown>;
  /**
   * Resolves as soon as the call is recorded on the device; its way to the back-end goes on from there.
   *
   * @param statements are written in the same transaction
   */
  saveFailedWebserviceCall(
    serviceName: string,
    methodName: string,
    requestParams: unknown,
    statements: readonly Sql[],
  ): Promise<unknown>;
}

/** Refusals by the back-end after which a call is handed to its store of failed calls. */
const MOST_TRIES = 4;
const MINUTE = 60_000;
/** Of so many refusals in one run, one follows the other at once. After that each takes a few seconds. */
const MOST_QUICK = 10;
const SLOW_PACE = 5000;
/** The back-end may work on a request for longer than the device waits for its answer, but not for ever. */
const LONGEST_WORK = 5 * MINUTE;
/** After that, others go round a request that does not get through although they do. */
const LONGEST_SILENCE = 30 * MINUTE;

/**
 * Brings every write to the back-end, in the order in which they were made; `goingRound.ts` says which may go before
 * others. A task is stored before anything is sent, and leaves the store when the back-end has taken it.
 */
@Service()
export class WebserviceQueue implements KeptValues {
  /** Other apps of the family read their stored tasks by it. */
  readonly createTask = createTask;

  @Inject(() => Reporting) private readonly reporting!: Reporting;

  private model!: QueueModel;
  private readonly data = new Map<string, unknown>();
  /** Names of `data` of which the database does not know yet. A full storage may have refused them. */
  private readonly unstored = new Set<string>();
  private hasMessageNumbers = false;
  /** Runs and synchronous sends follow one another in this chain, which never fails: no two sends overlap. */
  private lastWork: Promise<unknown> = Promise.resolve();
  private waitingRun?: Promise<LeftBehind>;
  /** After a refusal the queue rests, or that request alone, until a time by `elapsedTime`. A restart forgets it. */
  private pause?: { row: WebserviceTaskRow; error: unknown; end: number };
  /** Of the present run. */
  private refusals = 0;
  /** The ids of requests that the back-end has taken, and that a full storage does not let go. */
  private readonly sent = new Set<string>();
  /** The ids of requests that the back-end says it is still working on, and since when. A restart forgets them. */
  private readonly unfinished = new Map<string | null, number>();

  constructor() {
    Container.fillInjectionsOf(this);
  }

  /** @param data what the tasks of earlier runs have kept, but for the numbers of messages */
  initialize(model: QueueModel, data: Record<string, unknown>): void {
    this.model = model;
    for (const [name, value] of Object.entries(data)) this.data.set(name, value);
  }

  /** Values that tasks keep for later ones, such as the back-end's ids of what was made on the device. */
  getData(name: string): unknown {
    return this.data.get(name);
  }

  getDataKeys(): string[] {
    return [...this.data.keys()];
  }

  keep(values: Record<string, unknown>): void {
    for (const [name, value] of Object.entries(values)) {
      this.data.set(name, value);
      this.unstored.add(name);
    }
  }

  forget(names: readonly string[]): void {
    for (const name of names) if (this.data.delete(name)) this.unstored.add(name);
  }

  /** For values that no task brings. */
  async setData(values: Record<string, unknown>): Promise<void> {
    this.keep(values);
    await this.storeKept();
  }

  async removeData(names: readonly string[]): Promise<void> {
    this.forget(names);
    // Also those that only the database has.
    await this.model.getRepository().deleteWebserviceData(names);
  }

  private async storeKept(): Promise<void> {
    if (this.unstored.size > 0) await this.writeWithKept([]);
  }

  /** What tasks have kept is written in the same transaction, or waits for the next one. */
  private async writeWithKept(
    statements: readonly Sql[],
    write: (all: Sql[]) => Promise<unknown> = (all) => this.model.getRepository().write(all),
  ): Promise<void> {
    const names = [...this.unstored];
    const changes = names.map((name) =>
      this.data.has(name)
        ? storageOfWebserviceData(name, this.data.get(name))
        : deletionOfWebserviceData(name),
    );
    this.unstored.clear();
    try {
      // What is deleted makes room for what is added.
      await write([...statements, ...changes]);
    } catch (error) {
      for (const name of names) this.unstored.add(name);
      throw error;
    }
  }

  /**
   * Resolves when the tasks are stored. They are sent as soon as possible, whoever waits for it.
   *
   * @param statements are written in the same transaction: what the tasks tell the back-end, and what the device notes
   * about it, are stored together or not at all
   */
  enqueue(tasks: OneOrMore<Task>, statements?: readonly Sql[]): Promise<void>;
  /**
   * Sends the task after all that is stored, and gives its result.
   *
   * @param storeOnFailure keeps it, when it fails, for a later run
   */
  enqueue<Result>(task: Task<object, Result>, sync: true, storeOnFailure?: boolean): Promise<Result>;
  async enqueue(
    given: OneOrMore<Task>,
    how: boolean | readonly Sql[] = [],
    storeOnFailure = false,
  ): Promise<unknown> {
    const tasks = listOf(given);
    for (const task of tasks) task.isTraining = this.model.isTrainingModeEnabled();
    if (how === true) return this.inChain(() => this.sendNow(tasks[0], storeOnFailure));
    // A storage that is full later would not take it. What can be merged with others has none before it is sent.
    for (const task of tasks) if (!task.merges) task.uniqueRequestId = this.model.generateUniqueId();
    await this.store(tasks, how || []);
    this.run().catch(ignoreError);
    return undefined;
  }

  /**
   * Sends what is stored. Fails when something could not be sent, also while the queue rests after a refusal; but not for
   * a registration, or a request that has not got through for long, when nothing waits for it.
   *
   * @param reported for questions to the back-end, which answers to what it has heard: completes when no such task waits,
   * and fails while one does, for however long. Others may wait
   */
  async run(reported?: TaskType): Promise<void> {
    if (reported && !(await this.isWaiting(reported))) return;
    const { failure, reason } = await this.sendStored();
    if (!reported && failure) throw failure;
    if (reported && reason && (await this.isWaiting(reported))) throw reason;
  }

  /** The same for questions about tours. The back-end plans them for who drives what: it also fails for a registration. */
  async runForTours(): Promise<void> {
    const { failure, registrationFailure } = await this.sendStored();
    if (failure || registrationFailure) throw failure ?? registrationFailure;
  }

  /** Gives what could not be sent, and why. All who ask while a run waits share it. */
  private sendStored(): Promise<Partial<LeftBehind>> {
    this.waitingRun ??= this.inChain(() => {
      this.waitingRun = undefined;
      return this.execute();
    });
    return this.waitingRun.catch((error) => ({ failure: error, reason: error }));
  }

  private async isWaiting(taskType: TaskType): Promise<boolean> {
    const rows = await this.model.getRepository().loadNextWebserviceTasks(-1, [taskType]);
    return rows.some(({ uniqueRequestId }) => !this.sent.has(uniqueRequestId!));
  }

  private inChain<T>(work: () => Promise<T>): Promise<T> {
    const result = this.lastWork.then(work);
    this.lastWork = result.catch(() => undefined);
    return result;
  }

  private async sendNow(task: Task, storeOnFailure: boolean): Promise<unknown> {
    try {
      const left = await this.execute();
      if (left.isAwaitedBy(toRow(task))) throw left.reason;
      // Practice has ended meanwhile: the caller would take its answer for real.
      if (task.isTraining && !this.model.isTrainingModeEnabled())
        throw WebServiceError.createLockedError(storedCall(task.type, '').request, task.parameters);
      await this.readMessageNumbers();
      task.uniqueRequestId = this.model.generateUniqueId();
      task.isSync = true;
      return await this.executeTask(task);
    } catch (error) {
      if (storeOnFailure) await this.store([task]).catch(ignoreError);
      throw error;
    } finally {
      await this.storeKept().catch(ignoreError);
    }
  }

  private async store(tasks: readonly Task[], statements?: readonly Sql[]): Promise<void> {
    await this.model.getRepository().saveWebserviceTasks(tasks.map(toRow), statements);
  }

  private async execute(): Promise<LeftBehind> {
    this.refusals = 0;
    const left = new LeftBehind((name) => this.getData(name));
    while (await this.executeNext(left)) {
      // The next task follows.
    }
    return left;
  }

  /** Gives false when nothing is stored but what is left. */
  private async executeNext(left: LeftBehind): Promise<boolean> {
    const repository = this.model.getRepository();
    // What another version of the app has stored and this one does not know waits, and holds nothing up.
    const known = Object.keys(taskClasses);
    const [row, nextRow] = await repository.loadNextWebserviceTasks(2, known, left.dbIds);
    if (!row) return false;
    if (this.pause && elapsedTime() >= this.pause.end) this.pause = undefined;
    const { pause } = this;
    if (pause && !restsAlone(pause.row)) throw pause.error;
    await this.readMessageNumbers();
    if (left.isAwaitedBy(row)) {
      left.add(row);
      return true;
    }
    try {
      if (pause?.row.uniqueRequestId === row.uniqueRequestId) throw pause.error;
      await this.send(row, nextRow && !left.isAwaitedBy(nextRow) ? nextRow : undefined);
    } catch (error) {
      if (this.sent.has(row.uniqueRequestId!)) left.pass(row);
      else if (await this.canBePassed(row, error)) left.add(row, error, failsForAll(error));
      else throw error;
    }
    return true;
  }

  /** Sends the task, or replaces it: by one with the next one, or by parts. */
  private async send(row: WebserviceTaskRow, nextRow?: WebserviceTaskRow): Promise<void> {
    const repository = this.model.getRepository();
    if (this.sent.has(row.uniqueRequestId!)) return this.remove(row);
    if (!isReadable(row)) {
      this.log(
        'execute',
        'A stored webservice call cannot be read',
        [['type', row.taskType]],
        ReportingLevel.CRITICAL,
      );
      await this.handOver(row, storedCall(row.taskType, row.text));
      return;
    }
    const merged = nextRow && mergeRows(row, nextRow);
    if (merged) {
      const { taskType, parameters } = toRow(merged);
      await repository.mergeWebserviceTasks([row.dbId, nextRow.dbId], taskType, parameters);
      return;
    }
    const task = createTask(row);
    const divided = readSafely(() => task.leaveOut());
    if (divided) {
      const { rest, hopeless } = divided;
      const replacement = this.replacementOf(row, rest, task, row.sendTries);
      if (hopeless) await this.giveUpUnsent(row, hopeless, replacement);
      else await this.end(row, replacement);
      return;
    }
    if (!row.uniqueRequestId) {
      // Stored before the send: after a kill the back-end recognises the repeated request by it.
      row.uniqueRequestId = task.uniqueRequestId = this.model.generateUniqueId();
      await repository.saveUniqueRequestIdToWebserviceTask(row.dbId, row.uniqueRequestId);
    }
    try {
      await whileBusy(false, () => this.executeTask(task));
    } catch (failure) {
      if (!(await this.isToBlame(row, failure))) throw failure;
      const isLastTry = this.countTries(row, task, failure) >= MOST_TRIES;
      const error = isLastTry && isOutcomeOpen(failure) ? await this.repeat(task) : failure;
      if (error) return this.takeRefusal(row, task, error);
    }
    this.sent.add(row.uniqueRequestId);
    await this.remove(row);
  }

  /**
   * What may have arrived comes again as it was, before anything is left out of it or takes its place: the back-end knows it
   * by its id.
   *
   * @returns why it is refused; nothing when it has arrived
   */
  private async repeat(task: Task): Promise<unknown> {
    try {
      await whileBusy(false, () => this.executeTask(task));
      return undefined;
    } catch (error) {
      if (failsForAll(error) || failsOnDevice(error) || isInProgress(error)) throw error;
      return error;
    }
  }

  private countTries({ sendTries }: WebserviceTaskRow, task: Task, error: unknown): number {
    // An answer that nobody can read refuses nothing.
    const isRefused = !mayBeDone(error, !!task.lastCall) && (task.isPart || task.isLastWord(error));
    return isRefused ? MOST_TRIES : sendTries + 1;
  }

  private async takeRefusal(row: WebserviceTaskRow, task: Task, error: unknown): Promise<void> {
    const sendTries = this.countTries(row, task, error);
    if (sendTries < MOST_TRIES) {
      await this.model.getRepository().saveSendTriesToWebserviceTask(row.dbId, sendTries);
      this.rest(row, error);
      throw error;
    }
    await this.giveUp(row, task, error);
    // Hundreds of reports on a tour that is gone would look like a device that has gone wild, which is locked.
    if (++this.refusals > MOST_QUICK) await new Promise((resolve) => setTimeout(resolve, SLOW_PACE));
  }

  private async remove(row: WebserviceTaskRow): Promise<void> {
    await this.end(row);
    this.sent.delete(row.uniqueRequestId!);
  }

  /** The request leaves the queue. Nothing else would bring once more what its answer held. */
  private end(
    { dbId, uniqueRequestId }: WebserviceTaskRow,
    statements: readonly Sql[] = deletionOfWebserviceTask(dbId),
    write?: (all: Sql[]) => Promise<unknown>,
  ): Promise<void> {
    this.forget([unansweredSince(uniqueRequestId)]);
    this.unfinished.delete(uniqueRequestId);
    return this.writeWithKept(statements, write);
  }

  /** There are hundreds after a year, and only tasks need them: the start of the app does without. */
  private async readMessageNumbers(): Promise<void> {
    if (this.hasMessageNumbers) return;
    const numbers = await this.model.getRepository().loadMessageNumbers();
    for (const [name, value] of Object.entries(numbers)) this.data.set(name, value);
    this.hasMessageNumbers = true;
  }

  /**
   * Whether a failure is that of the request itself. It is, unless others would fail as well: so another one is sent, and
   * no list of known answers has to be complete.
   */
  private async isToBlame(row: WebserviceTaskRow, error: unknown): Promise<boolean> {
    if (failsForAll(error) || failsOnDevice(error)) return false;
    if (isInProgress(error) && !this.isStuck(row)) return false;
    return this.othersGetThrough();
  }

  private othersGetThrough(): Promise<boolean> {
    return this.model.heartbeat().then(
      () => true,
      () => false,
    );
  }

  /**
   * Whether others can be sent although this request could not. A gateway may dislike what it holds, or it is too large
   * for a poor network. It is not given up for that.
   */
  private async canBePassed(row: WebserviceTaskRow, error: unknown): Promise<boolean> {
    if (error instanceof SQLError) return true;
    const name = unansweredSince(row.uniqueRequestId);
    if (!failsForAll(error)) {
      this.forget([name]);
      return restsAlone(row);
    }
    const since = this.data.get(name) as number | undefined;
    const now = Date.now();
    // By the clock, since the app seldom runs for so long. A time of the future is from when it was wrong.
    if (since && since <= now) return now - since > LONGEST_SILENCE && this.othersGetThrough();
    await this.setData({ [name]: now }).catch(ignoreError);
    return false;
  }

  /** Not by the number of its row: an empty queue begins to count anew. */
  private isStuck({ uniqueRequestId: id }: WebserviceTaskRow): boolean {
    const now = elapsedTime();
    const since = this.unfinished.get(id) ?? now;
    this.unfinished.set(id, since);
    return now - since >= LONGEST_WORK;
  }

  /** What waits behind a refused request does not wait for longer than the pause, whoever asks for a run. */
  private rest(row: WebserviceTaskRow, error: unknown): void {
    const length = (1 + 4 * Math.random()) * MINUTE;
    const pause = { row, error, end: elapsedTime() + length };
    this.pause = pause;
    setTimeout(() => {
      if (this.pause !== pause) return;
      this.pause = undefined;
      this.run().catch(ignoreError);
    }, length);
    const end = new Date(Date.now() + length).toISOString();
    this.log('execute', 'Pause after service error', [['end of pause', end]]);
  }

  /** What was sent together is not refused together: each part is tried by itself, and only what is refused then goes. */
  private async giveUp(row: WebserviceTaskRow, task: Task, error: unknown): Promise<void> {
    const parts = mayBeDone(error, !!task.lastCall) ? undefined : readSafely(() => task.takeApart());
    if (parts && parts.length > 1) {
      await this.end(row, this.replacementOf(row, parts, { isTraining: task.isTraining, isPart: true }));
      return;
    }
    const text =
      'A webservice call from the webserviceQueue failed too often. The failed request is saved on the server.';
    this.log('execute', text, [], ReportingLevel.CRITICAL);
    readSafely(() => task.onGivenUp());
    const call = error instanceof WebServiceError ? error : task.lastCall;
    await this.handOver(row, call ?? storedCall(row.taskType, row.text));
  }

  private async giveUpUnsent(row: WebserviceTaskRow, task: Task, statements: readonly Sql[]): Promise<void> {
    const text = 'What belongs to a refused task is not sent, but saved on the server.';
    this.log('execute', text, [['type', task.type]], ReportingLevel.CRITICAL);
    task.onGivenUp();
    await this.handOver(row, storedCall(task.type, JSON.stringify(task.parameters)), statements);
  }

  private replacementOf(
    { dbId }: WebserviceTaskRow,
    parts: readonly Task[],
    { isTraining, isPart }: Pick<Task, 'isTraining' | 'isPart'>,
    sendTries = 0,
  ): Sql[] {
    const rows = parts.map((part) => {
      // With an id from the start it is not merged again.
      const uniqueRequestId = this.model.generateUniqueId();
      return toRow(Object.assign(part, { isTraining, isPart, uniqueRequestId }));
    });
    return replacementOfWebserviceTask(dbId, rows, sendTries);
  }

  /** The call leaves the queue and enters the store of failed calls in one step: a kill neither loses nor doubles it. */
  private handOver(
    row: WebserviceTaskRow,
    { request, params }: Call,
    statements?: readonly Sql[],
  ): Promise<void> {
    return this.end(row, statements, (all) =>
      this.model.saveFailedWebserviceCall(request.serviceName, request.methodName, params, all),
    );
  }

  private executeTask(task: Task): Promise<unknown> {
    this.log('executeTask', 'Executing webservice queue task', [
      ['trainingMode', task.isTraining],
      ['uniqueRequestId', task.uniqueRequestId],
      ['type', task.type],
    ]);
    return task.isTraining ? task.executeTrainingMode() : task.execute();
  }

  private log(functionName: string, text: string, values: LogValues, level = ReportingLevel.NORMAL): void {
    this.reporting.report(level, 'communication', 'model/webserviceQueue', functionName, text, values);
  }
}

Container.provide(KeptValues, () => Container.get(WebserviceQueue));
