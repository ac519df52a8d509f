import { SQLError } from '../../core/errors';
import { ignoreError } from '../../core/ignoreError';
import { elapsedTime } from '../../core/time';
import { unansweredSinceKey, type WebserviceTaskRow } from '../repository/webserviceQueueData';
import type { Task } from '../webservice/task/wsqTask';
import type { QueueValues } from './queueValues';
import { pausesAlone } from './requestDependencies';
import { failsForAll, failsOnDevice, isInProgress, mayBeProcessed } from './requestFailure';
import type { QueueModel } from './webserviceQueue';

/** After this many refusals, a request is given up. */
const MAX_ATTEMPTS = 4;
const MINUTE = 60_000;
/** The back-end may report for this long that it is still working on a request. After that, it counts as a refusal. */
const MAX_PROCESSING_TIME = 5 * MINUTE;
/** If only one request gets no answer for this long, the other requests are sent before it. */
const MAX_TIME_WITHOUT_ANSWER = 30 * MINUTE;

/**
 * Decides what follows when a request fails. If other requests would fail as well, the queue waits, and the failure is
 * not counted. If only this request gets no answer for half an hour, other requests are sent before it. Failures on the
 * device are not counted either, nor are requests that the back-end is still working on.
 *
 * Every other failure counts as a refusal: the request has a few attempts, and after each one the queue pauses for some
 * minutes. If another attempt would be useless, the request is given up at once. If a registration has to be tried again,
 * only this registration pauses, and the queue goes on.
 */
export class RetryPolicy {
  /**
   * The pause after a refusal: of the whole queue, or of a registration alone. `end` is by `elapsedTime`. A restart of
   * the app ends the pause.
   */
  private pause?: { row: WebserviceTaskRow; error: unknown; end: number };
  /** Ids of the requests that the back-end reports as still in progress, and since when. A restart forgets them. */
  private readonly unfinished = new Map<string | null, number>();

  /** @param resume is called when a pause is over, unless a run has noticed that before */
  constructor(
    private readonly model: Pick<QueueModel, 'heartbeat'>,
    private readonly queueValues: QueueValues,
    private readonly resume: () => void,
  ) {}

  /** Throws the last refusal while the whole queue pauses. Returns it if only this request pauses. */
  checkPause({ uniqueRequestId }: WebserviceTaskRow): unknown {
    if (this.pause && elapsedTime() >= this.pause.end) this.pause = undefined;
    if (!this.pause) return undefined;
    const { row, error } = this.pause;
    if (!pausesAlone(row)) throw error;
    return row.uniqueRequestId === uniqueRequestId ? error : undefined;
  }

  /**
   * Begins a pause. When it is over, the queue goes on by itself.
   *
   * @returns the length in milliseconds
   */
  beginPause(row: WebserviceTaskRow, error: unknown): number {
    const length = (1 + 4 * Math.random()) * MINUTE;
    const pause = { row, error, end: elapsedTime() + length };
    this.pause = pause;
    setTimeout(() => {
      if (this.pause !== pause) return;
      this.pause = undefined;
      this.resume();
    }, length);
    return length;
  }

  /**
   * Whether the request itself is the reason for a failure. If a heartbeat succeeds, only this request fails. So the
   * app needs no complete list of errors.
   */
  async isRequestAtFault(row: WebserviceTaskRow, error: unknown): Promise<boolean> {
    if (failsForAll(error) || failsOnDevice(error)) return false;
    if (isInProgress(error) && !this.isStuck(row)) return false;
    return this.isBackendReachable();
  }

  /** Whether this refusal is the last one, after which the request is given up. */
  isLastTry({ sendTries }: WebserviceTaskRow, task: Task, error: unknown): boolean {
    // After an unreadable answer, the request gets all its attempts, because the back-end may have accepted it.
    const isRefused = !mayBeProcessed(error, !!task.lastCall) && (task.isPart || task.isRetryUseless(error));
    return isRefused || sendTries + 1 >= MAX_ATTEMPTS;
  }

  /**
   * Whether other requests can be sent although this one has failed, for example because a gateway blocks its content,
   * or because it is too large for a poor network. The failed request stays in the queue. If it got no answer, this
   * function stores since when.
   */
  async canBeOvertaken(row: WebserviceTaskRow, error: unknown): Promise<boolean> {
    // The device could not store data of this request. That does not affect others.
    if (error instanceof SQLError) return true;
    const name = unansweredSinceKey(row.uniqueRequestId);
    if (!failsForAll(error)) {
      this.queueValues.forget([name]);
      return pausesAlone(row);
    }
    const since = this.queueValues.getData(name) as number | undefined;
    const now = Date.now();
    // Compares times of the clock instead of `elapsedTime`, because the app seldom runs for half an hour without a
    // restart. If the stored time is in the future, the clock was wrong when it was stored.
    if (since && since <= now) return now - since > MAX_TIME_WITHOUT_ANSWER && this.isBackendReachable();
    await this.queueValues.setData({ [name]: now }).catch(ignoreError);
    return false;
  }

  /** Forgets what is known of a request that leaves the queue. */
  forget({ uniqueRequestId }: WebserviceTaskRow): void {
    this.queueValues.forget([unansweredSinceKey(uniqueRequestId)]);
    this.unfinished.delete(uniqueRequestId);
  }

  /**
   * Whether the back-end has been working on the request for too long, counted from the first call for this request.
   * Uses the id of the request, because row ids are reused.
   */
  private isStuck({ uniqueRequestId: id }: WebserviceTaskRow): boolean {
    const now = elapsedTime();
    const since = this.unfinished.get(id) ?? now;
    this.unfinished.set(id, since);
    return now - since >= MAX_PROCESSING_TIME;
  }

  private isBackendReachable(): Promise<boolean> {
    return this.model.heartbeat().then(
      () => true,
      () => false,
    );
  }
}
