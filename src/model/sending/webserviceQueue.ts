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

/** Other parts, and other apps of the family, ask the queue for what tasks keep. */
const members = { kept: ['getData', 'getDataKeys', 'setData', 'removeData', 'keep', 'forget'] } as const;

export interface WebserviceQueue extends HandedOn<{ kept: KeptValues }, typeof members> {}

/**
 * Brings every write to the back-end, in the order in which they were made; `goingRound.ts` says which may go before
 * others. A task is stored before it is sent, unless its caller asks for the answer, and leaves the store when the back-end
 * has taken it. One run sends all that is stored, and runs follow one another. `delivery.ts` has the way of a single
 * request, `patience.ts` whether it is to blame when it fails, and how long the queue then rests, `keptValues.ts` what tasks
 * leave for later ones.
 */
@Service()
export class WebserviceQueue {
  /** Other apps of the family read their stored tasks by it. */
  readonly createTask = createTask;

  @Inject(() => KeptValues) private readonly kept!: KeptValues;

  private model!: QueueModel;
  private patience!: Patience;
  private delivery!: Delivery;
  /** Runs and synchronous sends follow one another in this chain, which never fails: no two sends overlap. */
  private lastWork: Promise<unknown> = Promise.resolve();
  private waitingRun?: Promise<LeftBehind>;

  constructor() {
    Container.fillInjectionsOf(this);
  }

  /** @param data what the tasks of earlier runs have kept, but for the numbers of messages */
  initialize(model: QueueModel, data: Record<string, unknown>): void {
    this.model = model;
    this.kept.initialize(model, data);
    this.patience = new Patience(model, this.kept, () => this.run().catch(ignoreError));
    this.delivery = new Delivery(model, this.kept, this.patience);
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
      // Practice has ended meanwhile: the caller would take its answer for real.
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

  /** Gives false when nothing is stored but what is left. */
  private async executeNext(left: LeftBehind): Promise<boolean> {
    // What another version of the app has stored and this one does not know waits, and holds nothing up.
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
