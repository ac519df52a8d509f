import { Container, Inject } from '../../core/dependencyInjection';
import { WebServiceError } from '../../core/errors';
import { readSafely } from '../../core/readSafely';
import { whileBusy } from '../../core/whileBusy';
import type { LogValues } from '../../device/logRecord';
import { Reporting, ReportingLevel } from '../../device/reporting';
import type { Sql } from '../repository/sql';
import {
  deletionOfWebserviceTask,
  replacementOfWebserviceTask,
  type WebserviceTaskRow,
} from '../repository/webserviceQueueData';
import { createTask, isReadable, mergeRows, storedCall, toRow } from '../webservice/task/storedTask';
import type { Call, Task } from '../webservice/task/wsqTask';
import type { KeptValues } from './keptValues';
import type { Patience } from './patience';
import { failsForAll, failsOnDevice, isInProgress, isOutcomeOpen, mayBeDone } from './requestFailure';
import type { QueueModel } from './webserviceQueue';

/** Of so many refusals in one run, one follows the other at once. After that each takes a few seconds. */
const MOST_QUICK = 10;
const SLOW_PACE = 5000;

/**
 * How one stored request leaves the queue: the back-end takes it, others take its place, or it goes to the store of failed
 * calls. Small ones are sent together, and what was refused together is tried in parts. Each step is one transaction, and
 * the back-end knows a repeated request by its id: a kill neither loses nor doubles it.
 */
export class Delivery {
  @Inject(() => Reporting) private readonly reporting!: Reporting;

  /** The ids of requests that the back-end has taken, and that a full storage does not let go. */
  private readonly taken = new Set<string>();
  /** Of the present run. */
  private refusals = 0;

  constructor(
    private readonly model: QueueModel,
    private readonly kept: KeptValues,
    private readonly patience: Patience,
  ) {
    Container.fillInjectionsOf(this);
  }

  beginRun(): void {
    this.refusals = 0;
  }

  isTaken({ uniqueRequestId }: WebserviceTaskRow): boolean {
    return this.taken.has(uniqueRequestId!);
  }

  /** Sends the task, or replaces it: by one with the next one, or by parts. */
  async send(row: WebserviceTaskRow, nextRow?: WebserviceTaskRow): Promise<void> {
    if (this.isTaken(row)) return this.remove(row);
    if (!isReadable(row)) {
      const text = 'A stored webservice call cannot be read';
      this.log('execute', text, [['type', row.taskType]], ReportingLevel.CRITICAL);
      return this.handOver(row, storedCall(row.taskType, row.text));
    }
    const merged = nextRow && mergeRows(row, nextRow);
    if (merged) {
      const { taskType, parameters } = toRow(merged);
      const dbIds = [row.dbId, nextRow.dbId];
      return this.model.getRepository().mergeWebserviceTasks(dbIds, taskType, parameters);
    }
    const task = createTask(row);
    const divided = readSafely(() => task.leaveOut());
    if (divided) {
      const replacement = this.replacementOf(row, divided.rest, task, row.sendTries);
      if (divided.hopeless) return this.giveUpUnsent(row, divided.hopeless, replacement);
      return this.end(row, replacement);
    }
    return this.sendAsItIs(row, task);
  }

  private async sendAsItIs(row: WebserviceTaskRow, task: Task): Promise<void> {
    if (!row.uniqueRequestId) {
      // Stored before the send: after a kill the back-end recognises the repeated request by it.
      row.uniqueRequestId = task.uniqueRequestId = this.model.generateUniqueId();
      await this.model.getRepository().saveUniqueRequestIdToWebserviceTask(row.dbId, row.uniqueRequestId);
    }
    try {
      await whileBusy(false, () => this.execute(task));
    } catch (failure) {
      if (!(await this.patience.isToBlame(row, failure))) throw failure;
      const isLastTry = this.patience.isLastTry(row, task, failure);
      const error = isLastTry && isOutcomeOpen(failure) ? await this.repeat(task) : failure;
      if (error) return this.takeRefusal(row, task, error);
    }
    this.taken.add(row.uniqueRequestId);
    await this.remove(row);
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
   * What may have arrived comes again as it was, before anything is left out of it or takes its place: the back-end knows it
   * by its id.
   *
   * @returns why it is refused; nothing when it has arrived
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

  private async takeRefusal(row: WebserviceTaskRow, task: Task, error: unknown): Promise<void> {
    if (!this.patience.isLastTry(row, task, error)) {
      await this.model.getRepository().saveSendTriesToWebserviceTask(row.dbId, row.sendTries + 1);
      const length = this.patience.rest(row, error);
      const end = new Date(Date.now() + length).toISOString();
      this.log('execute', 'Pause after service error', [['end of pause', end]]);
      throw error;
    }
    await this.giveUp(row, task, error);
    // Hundreds of reports on a tour that is gone would look like a device that has gone wild, which is locked.
    if (++this.refusals > MOST_QUICK) await new Promise((resolve) => setTimeout(resolve, SLOW_PACE));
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

  private handOver(
    row: WebserviceTaskRow,
    { request, params }: Call,
    statements?: readonly Sql[],
  ): Promise<void> {
    return this.end(row, statements, (all) =>
      this.model.saveFailedWebserviceCall(request.serviceName, request.methodName, params, all),
    );
  }

  private async remove(row: WebserviceTaskRow): Promise<void> {
    await this.end(row);
    this.taken.delete(row.uniqueRequestId!);
  }

  /** The request leaves the queue. Nothing else would bring once more what its answer held. */
  private end(
    row: WebserviceTaskRow,
    statements: readonly Sql[] = deletionOfWebserviceTask(row.dbId),
    write?: (all: Sql[]) => Promise<unknown>,
  ): Promise<void> {
    this.patience.forget(row);
    return this.kept.writeWith(statements, write);
  }

  private log(functionName: string, text: string, values: LogValues, level = ReportingLevel.NORMAL): void {
    this.reporting.report(level, 'communication', 'model/webserviceQueue', functionName, text, values);
  }
}
