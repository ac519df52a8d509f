import { moment } from '../../core/date';
import { ignoreError } from '../../core/ignoreError';
import { evaluateSetting } from '../../core/settingsExpression';
import { whileBusy } from '../../core/whileBusy';
import { ReportingLevel } from '../../device/reporting';
import { copyToSend } from '../data/task/copyToSend';
import type { Model } from '../model';
import { SendState } from '../repository/sendState';
import type { TaskSource, UnsentProcessing } from '../repository/unsentProcessings';
import type { Task } from '../webservice/task/wsqTask';
import { AddAndSetGroupageServiceStatusTask } from '../webservice/task/wsqTaskAddAndSetGroupageServiceStatus';
import { AddGroupageServiceTask } from '../webservice/task/wsqTaskAddGroupageService';
import { SetGroupageServiceStatusTask } from '../webservice/task/wsqTaskSetGroupageServiceStatus';
import { countStatuses, takeBatch } from './batch';

/** These take new tasks and their statuses in one request. */
const COMBINING = ['OrderData', 'OrderManagementProcessing'];

/** What the driver has done on his tours goes into the queue, piece by piece. */
export const processingTransmission = {
  _enqueueGroupageProcessings(sync = false): Promise<void> {
    return this._handOver(sync, () => this._enqueueUnsentProcessings());
  },

  /** For all that ask for tours: the back-end answers to what the driver has done. */
  async _reportWork(): Promise<void> {
    await this._enqueueGroupageProcessings().catch(ignoreError);
    await this.webserviceQueue.run();
  },

  /** One follows the other: none reads what another one is just putting into the queue. */
  _handOver(sync: boolean, work: () => Promise<void>): Promise<void> {
    const handingOver = whileBusy(sync, () => this._handingOver.then(work, work));
    this._handingOver = handingOver;
    return handingOver;
  },

  async _enqueueUnsentProcessings(): Promise<void> {
    const { SEND_STATE_TO_BE_SENT } = SendState;
    const getTask: TaskSource = (...ids) => this._getTaskToSend(...ids);
    // What is left of training mode goes with its tours.
    if (this._hasPractisedTours && !this.isTrainingModeEnabled()) return;
    // Mostly there are none, and this is quickly read.
    const waiting = await this._repository.getProcessingsBySendState(SEND_STATE_TO_BE_SENT);
    if (waiting.length === 0) return;
    let processings = await this._repository.loadUnsentGroupageData(SEND_STATE_TO_BE_SENT, getTask);
    if (processings.length === 0) return;
    const log = (text: string, name: string, value: unknown) =>
      this._log('_enqueueGroupageProcessings', text, 'communication', [name, JSON.stringify(value)]);
    const counts = processings.map(({ processingRefId, status, tasks }) => ({
      processingRefId,
      statusItems: status.map((set) => set.getItemCount()),
      taskItems: tasks.getItemCount(),
    }));
    log('status to be sent before requestLoop', 'repoData', counts);

    const user = this._getCreator();
    const toTasks = (batch: readonly UnsentProcessing[]) => this._toQueueTasks(batch, user);
    const getLength = (processing: UnsentProcessing) =>
      JSON.stringify(toTasks([processing]).map(({ parameters }) => parameters)).length;
    const canBeSent = (processing: UnsentProcessing) => {
      try {
        getLength(processing);
        return true;
      } catch (error) {
        this._reportUnsendable(processing, error);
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
      // Together: what is in the queue is never read and sent again.
      await this.webserviceQueue.enqueue(tasks, this._repository.changeOfSendState(ids));
      processings = processings.slice(batch.length);
    }
    this.transmitGeoTrack().catch(ignoreError);
  },

  /** No request can be made of it, as when a list holds nothing where something must be. It stays stored. */
  _reportUnsendable({ processingRefId }: UnsentProcessing, error: unknown): void {
    if (this._unsendableProcessings.has(processingRefId)) return;
    this._unsendableProcessings.add(processingRefId);
    const values = [
      ['processingRefId', processingRefId],
      ['error', error],
    ] as const;
    const text = 'A processing cannot be sent';
    this._log('_enqueueGroupageProcessings', text, 'communication', values, ReportingLevel.CRITICAL);
  },

  /** @param batch all go the same way */
  _toQueueTasks(batch: readonly UnsentProcessing[], user: string): Task[] {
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
  },

  /** Who adds tasks, as the back-end gets it. */
  _getCreator(): string {
    const expression = this.mdSettings.getSettings('core.groupage.createdByUser');
    const reader = {
      tags: 'communication',
      module: 'model/model',
      functionName: '_enqueueGroupageProcessings_CreatedByUser',
    };
    return evaluateSetting(expression, { self: this, registration: this.registration }, reader, '');
  },

  /** A copy of what is in memory, if it is that very status of the task. */
  _getTaskToSend(
    ...[level, taskRefId, taskDbId, statusDbId]: Parameters<TaskSource>
  ): ReturnType<TaskSource> {
    const task = this.groupageCache._data.getIdMap()[level][taskRefId];
    if (task?.dbTaskId !== taskDbId || task.currentStatus.dbId !== statusDbId) return null;
    try {
      return Object.assign(copyToSend(task), { _id: taskDbId });
    } catch {
      // What is stored may be better. If not, that is reported where the request is made.
      return null;
    }
  },
} satisfies ThisType<Model>;
