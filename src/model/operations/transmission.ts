import { ignoreError } from '../../core/ignoreError';
import { startLongInterval } from '../../core/longTimer';
import type { Model } from '../model';
import type { Sql } from '../repository/sql';
import type { OnlineTaskCategory, OnlineTaskPriority } from '../sending/onlineTaskCategory';

interface RepeatOptions {
  /** The latest request covers all earlier ones of its category. */
  replace?: boolean;
  priority?: OnlineTaskPriority;
  /** Written together with the record of the request. */
  statements?: readonly Sql[];
  /** There is something new to fetch: an attempt in flight may have been answered before, and another one follows it. */
  isNews?: boolean;
}

/** When the device sends what waits. */
export const transmission = {
  /** Sends all that waits. What one part cannot send never holds back the other. */
  async triggerTransmission(): Promise<void> {
    const requests = this.onlineTasks.run();
    requests.catch(() => undefined);
    await this.triggerDataTransmission();
    await requests;
  },

  /** Sends the stored writes. Fails when one of them could not be sent; the others go out all the same. */
  async triggerDataTransmission(sync = false): Promise<void> {
    const processings = this.workTransmission.enqueue(sync);
    await processings.catch(() => undefined);
    await this.webserviceQueue.run();
    await processings;
  },

  onNetworkChange(online: boolean): void {
    const wasOnline = this.lastOnlineState;
    this.lastOnlineState = online;
    if (online === wasOnline) return;
    this._log('onNetworkChange', online ? 'now online' : 'now offline', 'communication');
    if (online) this.triggerTransmission().catch(ignoreError);
  },

  _startDataTransmissionTimer(): void {
    this._dataTransmissionTimer?.cancel();
    this._dataTransmissionTimer = undefined;
    const minutes = this.mdSettings.getSettings('core.dataTransmission.triggerPeriod');
    if (!(minutes > 0)) return;
    this._dataTransmissionTimer = startLongInterval(() => {
      this._log('Interval', `DataTransmissionTimer (${minutes} min)`, 'communication');
      this.triggerTransmission().catch(ignoreError);
    }, minutes * 60_000);
  },

  /**
   * Records a request, so that it is repeated until it succeeds, and makes the first attempt. Gives or fails with what
   * that attempt does.
   */
  async _tryUntilDone<T>(
    category: OnlineTaskCategory,
    parameters: object | undefined,
    attempt: () => Promise<T>,
    options: RepeatOptions = {},
  ): Promise<T> {
    return (await this._recordAndTry(category, parameters, attempt, options)).result;
  },

  /** Completes when the request is recorded; `result` is that of the first attempt. */
  async _recordAndTry<T>(
    category: OnlineTaskCategory,
    parameters: object | undefined,
    attempt: () => Promise<T>,
    { replace = false, priority, statements, isNews }: RepeatOptions = {},
  ): Promise<{ result: Promise<T> }> {
    const entry = await this.onlineTasks.set(category, replace, parameters, priority, statements, isNews);
    const tryAndRemove = async (): Promise<T> => {
      const { news } = entry;
      const value = await attempt();
      if (entry.news === news) await this.onlineTasks.end(entry, !replace);
      return value;
    };
    // An equal request may be on its way already.
    const inFlight = entry.promise as Promise<T> | undefined;
    const result = isNews
      ? (inFlight?.then(tryAndRemove, tryAndRemove) ?? tryAndRemove())
      : (inFlight ?? tryAndRemove());
    entry.promise = result;
    return { result };
  },
} satisfies ThisType<Model>;
