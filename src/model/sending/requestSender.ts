import { Container, Inject } from '../../core/dependencyInjection';
import { WebServiceError } from '../../core/errors';
import { readSafely } from '../../core/readSafely';
import { whileBusy } from '../../core/whileBusy';
import type { LogValues } from '../../device/logRecord';
import { Reporting, ReportingLevel } from '../../device/reporting';
import type { Sql } from '../repository/sql';
import {
  deleteWebserviceTaskSql,
  replaceWebserviceTaskSql,
  type WebserviceTaskRow,
} from '../repository/webserviceQueueData';
import { createTask, isReadable, mergeRows, storedCall, toRow } from '../webservice/task/storedTask';
import type { Call, Task } from '../webservice/task/wsqTask';
import type { QueueValues } from './queueValues';
import { failsForAll, failsOnDevice, isInProgress, isOutcomeOpen, mayBeProcessed } from './requestFailure';
import type { RetryPolicy } from './retryPolicy';
import type { QueueModel } from './webserviceQueue';

/** After this many refusals in one run, the queue pauses for REFUSAL_PAUSE milliseconds after each further one. */
const MAX_QUICK_REFUSALS = 10;
const REFUSAL_PAUSE = 5000;

/**
 * Sends single requests of the queue. A request leaves the queue when the back-end has accepted it, when other requests
 * replace it, or when it is saved as a failed call. Small requests are merged. If the back-end refuses a request with
 * several entries, it is divided, and its parts are sent one by one. Each step is one transaction, and the back-end
 * recognises a repeated request by its id: so a killed app neither loses a request nor duplicates it.
 */
export class RequestSender {
  @Inject(() => Reporting) private readonly reporting!: Reporting;

  /** Ids of accepted requests that are still stored. They stay here if deleting them fails, as on a full device. */
  private readonly accepted = new Set<string>();
  private refusalsInRun = 0;

  constructor(
    private readonly model: QueueModel,
    private readonly queueValues: QueueValues,
    private readonly retryPolicy: RetryPolicy,
  ) {
    Container.fillInjectionsOf(this);
  }

  beginRun(): void {
    this.refusalsInRun = 0;
  }

  isAccepted({ uniqueRequestId }: WebserviceTaskRow): boolean {
    return this.accepted.has(uniqueRequestId!);
  }

  /**
   * Sends a request, or changes the queue first: merges the request with the next one, or separates parts that the
   * back-end would refuse.
   */
  async send(row: WebserviceTaskRow, nextRow?: WebserviceTaskRow): Promise<void> {
    if (this.isAccepted(row)) return this.removeAccepted(row);
    if (!isReadable(row)) {
      const text = 'A stored webservice call cannot be read';
      this.log('execute', text, [['type', row.taskType]], ReportingLevel.CRITICAL);
      return this.saveAsFailedCall(row, storedCall(row.taskType, row.text));
    }
    const merged = nextRow && mergeRows(row, nextRow);
    if (merged) {
      const { taskType, parameters } = toRow(merged);
      const dbIds = [row.dbId, nextRow.dbId];
      return this.model.getRepository().mergeWebserviceTasks(dbIds, taskType, parameters);
    }
    const task = createTask(row);
    const divided = readSafely(() => task.separateHopeless());
    if (divided) {
      const replacement = this.replacementOf(row, divided.rest, task, row.sendTries);
      if (divided.hopeless) return this.giveUpUnsent(row, divided.hopeless, replacement);
      return this.removeFromQueue(row, replacement);
    }
    return this.sendAsItIs(row, task);
  }

  private async sendAsItIs(row: WebserviceTaskRow, task: Task): Promise<void> {
    if (!row.uniqueRequestId) {
      // The id is stored before sending. If the app is killed and sends the request again, the back-end recognises it
      // by this id.
      row.uniqueRequestId = task.uniqueRequestId = this.model.generateUniqueId();
      await this.model.getRepository().saveUniqueRequestIdToWebserviceTask(row.dbId, row.uniqueRequestId);
    }
    try {
      await whileBusy(false, () => this.execute(task));
    } catch (failure) {
      if (!(await this.retryPolicy.isRequestAtFault(row, failure))) throw failure;
      const isLastTry = this.retryPolicy.isLastTry(row, task, failure);
      const error = isLastTry && isOutcomeOpen(failure) ? await this.repeat(task) : failure;
      if (error) return this.handleRefusal(row, task, error);
    }
    this.accepted.add(row.uniqueRequestId);
    await this.removeAccepted(row);
  }

  execute(task: Task): Promise<unknown> {
    this.log('executeTask', 'Executing webservice queue task', [
      ['trainingMode', task.isTraining],
      ['uniqueRequestId', task.uniqueRequestId],
      ['type', task.type],
    ]);
    return task.isTraining ? task.executeTrainingMode() : task.execute();
  }

  /**
   * Sends a request again before it is given up, because the back-end may have processed it although the last attempt
   * failed. It recognises the request by its id. Smaller requests with the same content would have new ids, so it could
   * process them twice.
   *
   * @returns the error of this attempt, or undefined if the request has arrived
   */
  private async repeat(task: Task): Promise<unknown> {
    try {
      await whileBusy(false, () => this.execute(task));
      return undefined;
    } catch (error) {
      if (failsForAll(error) || failsOnDevice(error) || isInProgress(error)) throw error;
      return error;
    }
  }

  private async handleRefusal(row: WebserviceTaskRow, task: Task, error: unknown): Promise<void> {
    if (!this.retryPolicy.isLastTry(row, task, error)) {
      await this.model.getRepository().saveSendTriesToWebserviceTask(row.dbId, row.sendTries + 1);
      const length = this.retryPolicy.beginPause(row, error);
      const end = new Date(Date.now() + length).toISOString();
      this.log('execute', 'Pause after service error', [['end of pause', end]]);
      throw error;
    }
    await this.giveUp(row, task, error);
    // Without the pause, hundreds of refused reports, for example on a deleted tour, would look like a malfunction of
    // the device. The back-end would lock it.
    if (++this.refusalsInRun > MAX_QUICK_REFUSALS)
      await new Promise((resolve) => setTimeout(resolve, REFUSAL_PAUSE));
  }

  /**
   * Gives up a refused request. If it can be divided, its parts replace it and are sent one by one, because only some
   * of them may be refused. Otherwise, or if the back-end may have processed it, it is saved as a failed call.
   */
  private async giveUp(row: WebserviceTaskRow, task: Task, error: unknown): Promise<void> {
    const parts = mayBeProcessed(error, !!task.lastCall) ? undefined : readSafely(() => task.getParts());
    if (parts && parts.length > 1) {
      await this.removeFromQueue(
        row,
        this.replacementOf(row, parts, { isTraining: task.isTraining, isPart: true }),
      );
      return;
    }
    const text =
      'A webservice call from the webserviceQueue failed too often. The failed request is saved on the server.';
    this.log('execute', text, [], ReportingLevel.CRITICAL);
    readSafely(() => task.onGivenUp());
    const call = error instanceof WebServiceError ? error : task.lastCall;
    await this.saveAsFailedCall(row, call ?? storedCall(row.taskType, row.text));
  }

  private async giveUpUnsent(row: WebserviceTaskRow, task: Task, statements: readonly Sql[]): Promise<void> {
    const text = 'What belongs to a refused task is not sent, but saved on the server.';
    this.log('execute', text, [['type', task.type]], ReportingLevel.CRITICAL);
    task.onGivenUp();
    await this.saveAsFailedCall(row, storedCall(task.type, JSON.stringify(task.parameters)), statements);
  }

  private replacementOf(
    { dbId }: WebserviceTaskRow,
    parts: readonly Task[],
    { isTraining, isPart }: Pick<Task, 'isTraining' | 'isPart'>,
    sendTries = 0,
  ): Sql[] {
    const rows = parts.map((part) => {
      // Each part gets its id now, because a task with an id is not merged again.
      const uniqueRequestId = this.model.generateUniqueId();
      return toRow(Object.assign(part, { isTraining, isPart, uniqueRequestId }));
    });
    return replaceWebserviceTaskSql(dbId, rows, sendTries);
  }

  private saveAsFailedCall(
    row: WebserviceTaskRow,
    { request, params }: Call,
    statements?: readonly Sql[],
  ): Promise<void> {
    return this.removeFromQueue(row, statements, (all) =>
      this.model.saveFailedWebserviceCall(request.serviceName, request.methodName, params, all),
    );
  }

  private async removeAccepted(row: WebserviceTaskRow): Promise<void> {
    await this.removeFromQueue(row);
    this.accepted.delete(row.uniqueRequestId!);
  }

  /**
   * Removes the request from the queue. The same transaction stores the values that its answer contained, because no
   * later answer would contain them.
   */
  private removeFromQueue(
    row: WebserviceTaskRow,
    statements: readonly Sql[] = deleteWebserviceTaskSql(row.dbId),
    write?: (all: Sql[]) => Promise<unknown>,
  ): Promise<void> {
    this.retryPolicy.forget(row);
    return this.queueValues.writeWith(statements, write);
  }

  private log(functionName: string, text: string, values: LogValues, level = ReportingLevel.NORMAL): void {
    this.reporting.report(level, 'communication', 'model/webserviceQueue', functionName, text, values);
  }
}
