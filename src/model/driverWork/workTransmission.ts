import { Model } from '../../contracts/model';
import { moment } from '../../core/date';
import { Container, Inject, Service } from '../../core/dependencyInjection';
import { ignoreError } from '../../core/ignoreError';
import { evaluateSetting } from '../../core/settingsExpression';
import { Signal } from '../../core/signal';
import { whileBusy } from '../../core/whileBusy';
import { ReportingLevel } from '../../device/reporting';
import { MdSettings } from '../../masterData/mdSettings';
import { copyToSend } from '../data/task/copyToSend';
import { logModel } from '../modelLog';
import { Registration } from '../registration/registration';
import { Repository } from '../repository/repository';
import { SendState } from '../repository/sendState';
import type { TaskSource, UnsentProcessing } from '../repository/unsentProcessings';
import { WebserviceQueue } from '../sending/webserviceQueue';
import { GroupageCache } from '../tourData/groupageCache';
import { TrainingState } from '../trainingState';
import type { Task } from '../webservice/task/wsqTask';
import { AddAndSetGroupageServiceStatusTask } from '../webservice/task/wsqTaskAddAndSetGroupageServiceStatus';
import { AddGroupageServiceTask } from '../webservice/task/wsqTaskAddGroupageService';
import { SetGroupageServiceStatusTask } from '../webservice/task/wsqTaskSetGroupageServiceStatus';
import { countStatuses, takeBatch } from './batch';

/** Interfaces that accept new tasks and their statuses in one request. */
const COMBINING = ['OrderData', 'OrderManagementProcessing'];

/** Puts the driver's finished work on tours into the queue. */
@Service()
export class WorkTransmission {
  @Inject(() => Repository) private readonly repository!: Repository;
  @Inject(() => GroupageCache) private readonly groupageCache!: GroupageCache;
  @Inject(() => MdSettings) private readonly mdSettings!: MdSettings;
  @Inject(() => Registration) private readonly registration!: Registration;
  @Inject(() => WebserviceQueue) private readonly webserviceQueue!: WebserviceQueue;
  @Inject(() => TrainingState) private readonly trainingState!: TrainingState;

  /** Dispatched when the driver's work is in the queue. */
  readonly workQueuedEvent = new Signal();
  /** The last call of `moveToQueue`. The next one waits for it. */
  private moving: Promise<void> = Promise.resolve();
  /** The `processingRefId`s of work that cannot be converted to requests. Each is reported once. */
  private readonly unsendable = new Set<string>();

  constructor() {
    Container.fillInjectionsOf(this);
  }

  enqueue(sync = false): Promise<void> {
    return this.moveToQueue(sync, () => this.enqueueUnsentProcessings());
  }

  /**
   * Sends the driver's work. Must be called before tours are requested, because the back-end's answer depends on what
   * the driver has registered and done.
   */
  async report(): Promise<void> {
    await this.enqueue().catch(ignoreError);
    await this.webserviceQueue.runForTours();
  }

  /**
   * Runs `work`, which moves stored data into the queue. Each call waits for the one before, so that no two calls put
   * the same data into the queue.
   */
  moveToQueue(sync: boolean, work: () => Promise<void>): Promise<void> {
    const moving = whileBusy(sync, () => this.moving.then(work, work));
    this.moving = moving;
    return moving;
  }

  private async enqueueUnsentProcessings(): Promise<void> {
    const { SEND_STATE_TO_BE_SENT } = SendState;
    const getTask: TaskSource = (...ids) => this.getTaskToSend(...ids);
    // Work from training mode is deleted with its tours.
    if (this.trainingState.state === 'ending') return;
    // Usually no work is waiting, and this query is faster than the next one.
    const waiting = await this.repository.getProcessingsBySendState(SEND_STATE_TO_BE_SENT);
    if (waiting.length === 0) return;
    let processings = await this.repository.loadUnsentGroupageData(SEND_STATE_TO_BE_SENT, getTask);
    if (processings.length === 0) return;
    const log = (text: string, name: string, value: unknown) =>
      logModel('_enqueueGroupageProcessings', text, 'communication', [name, JSON.stringify(value)]);
    const counts = processings.map(({ processingRefId, status, tasks }) => ({
      processingRefId,
      statusItems: status.map((set) => set.getItemCount()),
      taskItems: tasks.getItemCount(),
    }));
    log('status to be sent before requestLoop', 'repoData', counts);

    const user = this.getCreator();
    const toTasks = (batch: readonly UnsentProcessing[]) => this.toQueueTasks(batch, user);
    const getLength = (processing: UnsentProcessing) =>
      JSON.stringify(toTasks([processing]).map(({ parameters }) => parameters)).length;
    const canBeSent = (processing: UnsentProcessing) => {
      try {
        getLength(processing);
        return true;
      } catch (error) {
        this.reportUnsendable(processing, error);
        return false;
      }
    };
    while (processings.length > 0) {
      let batch: UnsentProcessing[];
      let tasks: Task[];
      try {
        batch = takeBatch(processings, getLength);
        tasks = toTasks(batch);
      } catch (error) {
        const others = processings.filter(canBeSent);
        if (others.length === processings.length) throw error;
        processings = others;
        continue;
      }
      const ids = batch.map(({ processingRefId }) => processingRefId);
      log('data to be sent', 'processingRefIds', ids);
      // The same transaction changes the send state of the work, so that no work is put into the queue twice.
      await this.webserviceQueue.enqueue(tasks, this.repository.changeSendStateSql(ids));
      processings = processings.slice(batch.length);
    }
    this.workQueuedEvent.dispatch();
  }

  /** Reports work that cannot be converted to a request, for example because a list contains null. It stays stored. */
  private reportUnsendable({ processingRefId }: UnsentProcessing, error: unknown): void {
    if (this.unsendable.has(processingRefId)) return;
    this.unsendable.add(processingRefId);
    const values = [
      ['processingRefId', processingRefId],
      ['error', error],
    ] as const;
    const text = 'A processing cannot be sent';
    logModel('_enqueueGroupageProcessings', text, 'communication', values, ReportingLevel.CRITICAL);
  }

  /** @param batch processings with the same options */
  private toQueueTasks(batch: readonly UnsentProcessing[], user: string): Task[] {
    const options = batch[0]?.processingProcess;
    const registration = this.registration.getRegistration();
    const creation = [this.registration.getComObjOrHubComObj(), user, moment(), options] as const;
    const hasStatuses = batch.some((processing) => countStatuses(processing) > 0);
    const hasTasks = batch.some(({ tasks }) => tasks.getItemCount() > 0);
    if (hasTasks && hasStatuses && COMBINING.includes(options?.interface ?? 'OrderData'))
      return [AddAndSetGroupageServiceStatusTask.create(batch, ...creation, registration)];
    return [
      ...(hasTasks ? [AddGroupageServiceTask.create(batch, ...creation)] : []),
      ...(hasStatuses ? [SetGroupageServiceStatusTask.create(batch, options, registration)] : []),
    ];
  }

  /** Returns the name of the user who adds tasks, for the back-end. */
  private getCreator(): string {
    const expression = this.mdSettings.getSettings('core.groupage.createdByUser');
    const reader = {
      tags: 'communication',
      module: 'model/model',
      functionName: '_enqueueGroupageProcessings_CreatedByUser',
    };
    return evaluateSetting(
      expression,
      { self: Container.get(Model), registration: this.registration },
      reader,
      '',
    );
  }

  /** Returns a copy of the task in memory, if it still has the status that is to be sent. */
  private getTaskToSend(
    ...[level, taskRefId, taskDbId, statusDbId]: Parameters<TaskSource>
  ): ReturnType<TaskSource> {
    const task = this.groupageCache._data.getIdMap()[level][taskRefId];
    if (task?.dbTaskId !== taskDbId || task.currentStatus.dbId !== statusDbId) return null;
    try {
      return Object.assign(copyToSend(task), { _id: taskDbId });
    } catch {
      // Without a copy from memory, the stored task is sent, which may be intact. If it is damaged as well, this is
      // reported when the request is made.
      return null;
    }
  }
}
