import { type DelegatedMembers, type DelegatedNames, delegateMembers } from '../../core/delegateMembers';
import { Container, Inject, Service } from '../../core/dependencyInjection';
import { WebServiceError } from '../../core/errors';
import { ignoreError } from '../../core/ignoreError';
import { listOf, type OneOrMore } from '../../core/oneOrMore';
import type { Repository } from '../repository/repository';
import type { Sql } from '../repository/sql';
import { createTask, storedCall, toRow } from '../webservice/task/storedTask';
import { taskClasses } from '../webservice/task/taskClasses';
import type { Task, TaskType } from '../webservice/task/wsqTask';
import { QueueValues } from './queueValues';
import { UnsentRequests } from './requestDependencies';
import { failsForAll } from './requestFailure';
import { RequestSender } from './requestSender';
import { RetryPolicy } from './retryPolicy';

/** The members of the central model that the queue uses. */
export interface QueueModel {
  getRepository(): Repository;
  generateUniqueId(): string;
  isTrainingModeEnabled(): boolean;
  /** Rejects unless the back-end works and accepts the device. */
  heartbeat(): Promise<unknown>;
  /**
   * Resolves as soon as the call is recorded on the device. It is sent later.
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

interface Services {
  queueValues: QueueValues;
}

/** Members of `QueueValues` that the queue offers to other parts, and to other apps of the family. */
const delegatedMembers = {
  queueValues: ['getData', 'getDataKeys', 'setData', 'removeData', 'keep', 'forget'],
} as const satisfies DelegatedNames<Services>;

export interface WebserviceQueue extends DelegatedMembers<Services, typeof delegatedMembers> {}

/**
 * Sends the driver's entries and other reports to the back-end, in the order in which they were made. A task is stored
 * before it is sent, unless its caller waits for the answer. It is deleted when the back-end has accepted it, or when it
 * is saved as a failed call. A run sends all stored tasks. Runs do not overlap.
 *
 * `requestSender.ts` sends a single request, `retryPolicy.ts` decides what follows when it fails,
 * `requestDependencies.ts` decides which requests may be sent before earlier ones, and `queueValues.ts` keeps values of
 * tasks for later ones.
 */
@Service()
export class WebserviceQueue {
  /** Used by other apps of the family, which build their stored tasks with it. */
  readonly createTask = createTask;

  @Inject(() => QueueValues) private readonly queueValues!: QueueValues;

  private model!: QueueModel;
  private retryPolicy!: RetryPolicy;
  private requestSender!: RequestSender;
  /** The last run or synchronous send. Each waits for the one before, so that no two overlap. Never rejects. */
  private lastWork: Promise<unknown> = Promise.resolve();
  private waitingRun?: Promise<UnsentRequests>;

  constructor() {
    Container.fillInjectionsOf(this);
  }

  /** @param data the stored values of `QueueValues`, without the numbers of messages */
  initialize(model: QueueModel, data: Record<string, unknown>): void {
    this.model = model;
    this.queueValues.initialize(model, data);
    this.retryPolicy = new RetryPolicy(model, this.queueValues, () => this.run().catch(ignoreError));
    this.requestSender = new RequestSender(model, this.queueValues, this.retryPolicy);
  }

  /**
   * Stores the tasks. They are sent as soon as possible, but the promise does not wait for that.
   *
   * @param statements are written in the same transaction, so that the tasks and the device's own notes about them are
   * stored together or not at all
   */
  enqueue(tasks: OneOrMore<Task>, statements?: readonly Sql[]): Promise<void>;
  /**
   * Sends the task after all stored ones, and returns its result.
   *
   * @param storeOnFailure whether a task that fails is stored for a later run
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
    // Each task gets its id now, because the device may be too full to store it when the task is sent. Tasks that can
    // be merged with others only get their id when they are sent.
    for (const task of tasks) if (!task.merges) task.uniqueRequestId = this.model.generateUniqueId();
    await this.store(tasks, how || []);
    this.run().catch(ignoreError);
    return undefined;
  }

  /**
   * Sends all stored tasks. Rejects if one of them could not be sent, or while the queue pauses after a refusal. Does
   * not reject because of a refused registration, or because of a request that has been unanswered for half an hour and
   * for which no other request waits.
   *
   * @param reported type of the tasks that influence the answer to the caller's next question. If no such task waits,
   * nothing is sent. Otherwise, the run only rejects if such a task still waits afterwards
   */
  async run(reported?: TaskType): Promise<void> {
    if (reported && !(await this.isWaiting(reported))) return;
    const { failure, reason } = await this.sendStored();
    if (!reported && failure) throw failure;
    if (reported && reason && (await this.isWaiting(reported))) throw reason;
  }

  /**
   * Sends all stored tasks before tours are requested. Unlike `run`, also rejects because of a refused registration,
   * because the back-end plans tours for the registered driver and vehicle.
   */
  async runForTours(): Promise<void> {
    const { failure, registrationFailure } = await this.sendStored();
    if (failure || registrationFailure) throw failure ?? registrationFailure;
  }

  /**
   * Sends all stored tasks. Returns the requests that could not be sent, and why. If a run is already waiting to begin,
   * its result is returned instead of starting another one.
   */
  private sendStored(): Promise<Partial<UnsentRequests>> {
    this.waitingRun ??= this.inChain(() => {
      this.waitingRun = undefined;
      return this.sendAll();
    });
    return this.waitingRun.catch((error) => ({ failure: error, reason: error }));
  }

  private async isWaiting(taskType: TaskType): Promise<boolean> {
    const rows = await this.model.getRepository().loadNextWebserviceTasks(-1, [taskType]);
    return rows.some((row) => !this.requestSender.isAccepted(row));
  }

  private inChain<T>(work: () => Promise<T>): Promise<T> {
    const result = this.lastWork.then(work);
    this.lastWork = result.catch(() => undefined);
    return result;
  }

  private async sendNow(task: Task, storeOnFailure: boolean): Promise<unknown> {
    try {
      const unsent = await this.sendAll();
      if (unsent.isNeededBy(toRow(task))) throw unsent.reason;
      // If training mode has ended meanwhile, the caller would take a practice answer for a real one.
      if (task.isTraining && !this.model.isTrainingModeEnabled())
        throw WebServiceError.createLockedError(storedCall(task.type, '').request, task.parameters);
      await this.queueValues.readMessageNumbers();
      task.uniqueRequestId = this.model.generateUniqueId();
      task.isSync = true;
      return await this.requestSender.execute(task);
    } catch (error) {
      if (storeOnFailure) await this.store([task]).catch(ignoreError);
      throw error;
    } finally {
      await this.queueValues.store().catch(ignoreError);
    }
  }

  private async store(tasks: readonly Task[], statements?: readonly Sql[]): Promise<void> {
    await this.model.getRepository().saveWebserviceTasks(tasks.map(toRow), statements);
  }

  private async sendAll(): Promise<UnsentRequests> {
    this.requestSender.beginRun();
    const unsent = new UnsentRequests((name) => this.queueValues.getData(name));
    while (await this.sendNext(unsent)) {
      // Each call handles the next task.
    }
    return unsent;
  }

  /** Returns false when nothing is left to send in this run. */
  private async sendNext(unsent: UnsentRequests): Promise<boolean> {
    // Another version of the app may have stored tasks that this version does not know. They stay stored, and other
    // tasks do not wait for them.
    const known = Object.keys(taskClasses);
    const [row, nextRow] = await this.model.getRepository().loadNextWebserviceTasks(2, known, unsent.dbIds);
    if (!row) return false;
    const refusal = this.retryPolicy.checkPause(row);
    await this.queueValues.readMessageNumbers();
    if (unsent.isNeededBy(row)) {
      unsent.add(row);
      return true;
    }
    try {
      if (refusal) throw refusal;
      await this.requestSender.send(row, nextRow && !unsent.isNeededBy(nextRow) ? nextRow : undefined);
    } catch (error) {
      if (this.requestSender.isAccepted(row)) unsent.skip(row);
      else if (await this.retryPolicy.canBeOvertaken(row, error)) unsent.add(row, error, failsForAll(error));
      else throw error;
    }
    return true;
  }
}

delegateMembers(WebserviceQueue, delegatedMembers);
