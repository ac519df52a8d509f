import { SQLError } from '../../core/errors';
import { ignoreError } from '../../core/ignoreError';
import { elapsedTime } from '../../core/time';
import { unansweredSince, type WebserviceTaskRow } from '../repository/webserviceQueueData';
import type { Task } from '../webservice/task/wsqTask';
import { restsAlone } from './goingRound';
import type { KeptValues } from './keptValues';
import { failsForAll, failsOnDevice, isInProgress, mayBeDone } from './requestFailure';
import type { QueueModel } from './webserviceQueue';

/** Refusals by the back-end after which a call is handed to its store of failed calls. */
const MOST_TRIES = 4;
const MINUTE = 60_000;
/** The back-end may work on a request for longer than the device waits for its answer, but not for ever. */
const LONGEST_WORK = 5 * MINUTE;
/** After that, others go round a request that does not get through although they do. */
const LONGEST_SILENCE = 30 * MINUTE;

/**
 * Whose fault it is that a request fails, and how long the queue bears with it. Where others would fail as well, it waits
 * and counts nothing; if they get through although this one has not for half an hour, they go round it. What fails on the
 * device, or is still being worked on, is not counted either. Any other failure is that of the request itself: it has a few
 * tries, with some minutes of rest between them for the whole queue, or for a registration alone.
 */
export class Patience {
  /** After a refusal the queue rests, or that request alone, until a time by `elapsedTime`. A restart forgets it. */
  private pause?: { row: WebserviceTaskRow; error: unknown; end: number };
  /** The ids of requests that the back-end says it is still working on, and since when. A restart forgets them. */
  private readonly unfinished = new Map<string | null, number>();

  /** @param goOn is called when a rest is over, unless a run has noticed that before */
  constructor(
    private readonly model: Pick<QueueModel, 'heartbeat'>,
    private readonly kept: KeptValues,
    private readonly goOn: () => void,
  ) {}

  /** Fails while the whole queue rests. Gives why this request rests alone, if it does. */
  check({ uniqueRequestId }: WebserviceTaskRow): unknown {
    if (this.pause && elapsedTime() >= this.pause.end) this.pause = undefined;
    if (!this.pause) return undefined;
    const { row, error } = this.pause;
    if (!restsAlone(row)) throw error;
    return row.uniqueRequestId === uniqueRequestId ? error : undefined;
  }

  /**
   * What waits behind a refused request does not wait for longer than the pause, whoever asks for a run.
   *
   * @returns its length in milliseconds
   */
  rest(row: WebserviceTaskRow, error: unknown): number {
    const length = (1 + 4 * Math.random()) * MINUTE;
    const pause = { row, error, end: elapsedTime() + length };
    this.pause = pause;
    setTimeout(() => {
      if (this.pause !== pause) return;
      this.pause = undefined;
      this.goOn();
    }, length);
    return length;
  }

  /**
   * Whether a failure is that of the request itself. It is, unless others would fail as well: so another one is sent, and
   * no list of known answers has to be complete.
   */
  async isToBlame(row: WebserviceTaskRow, error: unknown): Promise<boolean> {
    if (failsForAll(error) || failsOnDevice(error)) return false;
    if (isInProgress(error) && !this.isStuck(row)) return false;
    return this.othersGetThrough();
  }

  /** Whether a request that is to blame has had all its tries. */
  isLastTry({ sendTries }: WebserviceTaskRow, task: Task, error: unknown): boolean {
    // An answer that nobody can read refuses nothing.
    const isRefused = !mayBeDone(error, !!task.lastCall) && (task.isPart || task.isLastWord(error));
    return isRefused || sendTries + 1 >= MOST_TRIES;
  }

  /**
   * Whether others can be sent although this request could not. A gateway may dislike what it holds, or it is too large
   * for a poor network. It is not given up for that.
   */
  async canBePassed(row: WebserviceTaskRow, error: unknown): Promise<boolean> {
    // What the device could not store for it says nothing of the others.
    if (error instanceof SQLError) return true;
    const name = unansweredSince(row.uniqueRequestId);
    if (!failsForAll(error)) {
      this.kept.forget([name]);
      return restsAlone(row);
    }
    const since = this.kept.getData(name) as number | undefined;
    const now = Date.now();
    // By the clock, since the app seldom runs for so long. A time of the future is from when it was wrong.
    if (since && since <= now) return now - since > LONGEST_SILENCE && this.othersGetThrough();
    await this.kept.setData({ [name]: now }).catch(ignoreError);
    return false;
  }

  /** The request leaves the queue. */
  forget({ uniqueRequestId }: WebserviceTaskRow): void {
    this.kept.forget([unansweredSince(uniqueRequestId)]);
    this.unfinished.delete(uniqueRequestId);
  }

  /** Not by the number of its row: an empty queue begins to count anew. */
  private isStuck({ uniqueRequestId: id }: WebserviceTaskRow): boolean {
    const now = elapsedTime();
    const since = this.unfinished.get(id) ?? now;
    this.unfinished.set(id, since);
    return now - since >= LONGEST_WORK;
  }

  private othersGetThrough(): Promise<boolean> {
    return this.model.heartbeat().then(
      () => true,
      () => false,
    );
  }
}
