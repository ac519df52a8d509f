import { Container, Inject, Service } from '../../core/dependencyInjection';
import { WebServiceError } from '../../core/errors';
import { type HandedOn, handOn } from '../../core/handOn';
import { ignoreError } from '../../core/ignoreError';
import { listOf, type OneOrMore } from '../../core/oneOrMore';
import type { Repository } from '../repository/repository';
import type { Sql } from '../repository/sql';
import { createTask, storedCall, toRow } from '../webservice/task/storedTask';
import { taskClasses } from '../webservice/task/taskClasses';
import type { Task, TaskType } from '../webservice/task/wsqTask';
import { Delivery } from './delivery';
import { LeftBehind } from './goingRound';
import { KeptValues } from './keptValues';
import { Patience } from './patience';
import { failsForAll } from './requestFailure';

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

/** Members of `KeptValues` that the queue offers to other parts, and to other apps of the family. */
const members = { kept: ['getData', 'getDataKeys', 'setData', 'removeData', 'keep', 'forget'] } as const;

export interface WebserviceQueue extends HandedOn<{ kept: KeptValues }, typeof members> {}

/**
 * Sends every write to the back-end, in the order in which they were made. A task is stored before it is sent, unless
 * its caller waits for the answer, and deleted when the back-end has accepted it. A run sends all stored tasks. Runs do
 * not overlap.
 *
 * `delivery.ts` sends a single request, `patience.ts` decides what follows when it fails, `goingRound.ts` decides which
 * requests may be sent before earlier ones, and `keptValues.ts` keeps values of tasks for later ones.
 */
@Service()
export class WebserviceQueue {
  /** Used by other apps of the family, which build their stored tasks with it. */
  readonly createTask = createTask;

  @Inject(() => KeptValues) private readonly kept!: KeptValues;

  private model!: QueueModel;
  private patience!: Patience;
  private delivery!: Delivery;
  /** The last run or synchronous send. Each waits for the one before, so that no two overlap. Never rejects. */
  private lastWork: Promise<unknown> = Promise.resolve();
  private waitingRun?: Promise<LeftBehind>;

  constructor() {
    Container.fillInjectionsOf(this);
  }

  /** @param data the stored values of `KeptValues`, without the numbers of messages */
  initialize(model: QueueModel, data: Record<string, unknown>): void {
    this.model = model;
    this.kept.initialize(model, data);
    this.patience = new Patience(model, this.kept, () => this.run().catch(ignoreError));
    this.delivery = new Delivery(model, this.kept, this.patience);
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
    // The id is stored now, because a full device could not do it later. Tasks that can be merged get one when sent.
    for (const task of tasks) if (!task.merges) task.uniqueRequestId = this.model.generateUniqueId();
    await this.store(tasks, how || []);
    this.run().catch(ignoreError);
    return undefined;
  }

  /**
   * Sends all stored tasks. Rejects if one of them could not be sent, or while the queue pauses after a refusal.
   * Refused registrations do not count. Nor do requests that have been unanswered for half an hour, unless others wait
   * for them.
   *
   * @param reported type of the tasks that influence the answer to the caller's next question. The run then rejects
   * only if such a task still waits
   */
  async run(reported?: TaskType): Promise<void> {
    if (reported && !(await this.isWaiting(reported))) return;
    const { failure, reason } = await this.sendStored();
    if (!reported && failure) throw failure;
    if (reported && reason && (await this.isWaiting(reported))) throw reason;
  }

  /**
   * Sends all stored tasks before a question about tours. Also rejects if a registration could not be sent, because the
   * back-end plans tours for the registered driver and vehicle.
   */
  async runForTours(): Promise<void> {
    const { failure, registrationFailure } = await this.sendStored();
    if (failure || registrationFailure) throw failure ?? registrationFailure;
  }

  /** Returns the requests that could not be sent, and why. Callers share a run that has not begun yet. */
  private sendStored(): Promise<Partial<LeftBehind>> {
    this.waitingRun ??= this.inChain(() => {
      this.waitingRun = undefined;
      return this.execute();
    });
    return this.waitingRun.catch((error) => ({ failure: error, reason: error }));
  }

  private async isWaiting(taskType: TaskType): Promise<boolean> {
    const rows = await this.model.getRepository().loadNextWebserviceTasks(-1, [taskType]);
    return rows.some((row) => !this.delivery.isTaken(row));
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
      // Training mode has ended meanwhile: the caller would take a practice answer for a real one.
      if (task.isTraining && !this.model.isTrainingModeEnabled())
        throw WebServiceError.createLockedError(storedCall(task.type, '').request, task.parameters);
      await this.kept.readMessageNumbers();
      task.uniqueRequestId = this.model.generateUniqueId();
      task.isSync = true;
      return await this.delivery.execute(task);
    } catch (error) {
      if (storeOnFailure) await this.store([task]).catch(ignoreError);
      throw error;
    } finally {
      await this.kept.store().catch(ignoreError);
    }
  }

  private async store(tasks: readonly Task[], statements?: readonly Sql[]): Promise<void> {
    await this.model.getRepository().saveWebserviceTasks(tasks.map(toRow), statements);
  }

  private async execute(): Promise<LeftBehind> {
    this.delivery.beginRun();
    const left = new LeftBehind((name) => this.kept.getData(name));
    while (await this.executeNext(left)) {
      // The next task follows.
    }
    return left;
  }

  /** Returns false when nothing is left to send in this run. */
  private async executeNext(left: LeftBehind): Promise<boolean> {
    // Tasks of another app version that this one does not know stay stored, and others do not wait for them.
    const known = Object.keys(taskClasses);
    const [row, nextRow] = await this.model.getRepository().loadNextWebserviceTasks(2, known, left.dbIds);
    if (!row) return false;
    const refusal = this.patience.check(row);
    await this.kept.readMessageNumbers();
    if (left.isAwaitedBy(row)) {
      left.add(row);
      return true;
    }
    try {
      if (refusal) throw refusal;
      await this.delivery.send(row, nextRow && !left.isAwaitedBy(nextRow) ? nextRow : undefined);
    } catch (error) {
      if (this.delivery.isTaken(row)) left.skip(row);
      else if (await this.patience.canBePassed(row, error)) left.add(row, error, failsForAll(error));
      else throw error;
    }
    return true;
  }
}

handOn(WebserviceQueue, members);
