import { whileBusy } from '../../core/whileBusy';
import { Processing } from '../data/task/processing';
import type { Model } from '../model';
import { SendState } from '../repository/sendState';
import { note } from './processings';

/** Work that is neither open nor sent: put aside, held back, or begun before a restart. */
export const pausedProcessings = {
  /** Puts the work aside until `continueProcessing` takes it over, or something else comes of its tasks. */
  async pauseProcessing(processing: Processing): Promise<void> {
    if (processing.parentPrcRef) throw new Error('A nested processing cannot be paused');
    if (Object.keys(processing.tasks).length === 0) return this.abortProcessing(processing, true);
    if (!processing.isValid()) return undefined;
    await this._repository.updateProcessingSendStateByPrcId(processing.prcId, SendState.SEND_STATE_PAUSED);
    processing.invalidate();
    this._retriggerTourUpdate('pauseProcessing');
    return undefined;
  },

  /** Takes over what was put aside at these stops. Gives the number of tasks that it concerns. */
  async continueProcessing(processing: Processing, stopRefIds: readonly string[]): Promise<number> {
    const former = await this._repository.continueProcessing(processing.prcId, stopRefIds);
    this.groupageCache.continueProcessing(former, processing.prcId);
    let count = 0;
    for (const level of ['uni', 'job', 'tra', 'pro'] as const) {
      const taskRefId = Object.keys(former[level]);
      count += taskRefId.length;
      const moved = this.groupageCache.getData([level], level, { [level]: { taskRefId } });
      moved.forEachItem((task) => note(processing, task));
    }
    return count;
  },

  /**
   * What was put aside counts no more where something else comes of its tasks from now on.
   *
   * @returns takes that work back
   */
  _watchPausedWork(): () => Promise<void> {
    if (!this.mdSettings.getSettings('core.groupage.enablePausedProcessing')) return async () => undefined;
    const before = this._repository.loadOvertakenStatuses();
    before.catch(() => undefined);
    return async () => {
      const [known, overtaken] = [await before, await this._repository.loadOvertakenStatuses()];
      const prcIds = new Set<number>();
      for (const [status, prcId] of overtaken) if (!known.has(status)) prcIds.add(prcId);
      await Promise.all(Array.from(prcIds, (prcId) => this.abortProcessing(new Processing(prcId))));
    };
  },

  /** After a restart nobody goes on with it, nor with those within which it was begun. */
  async disableResumeProcessing(processing: Processing): Promise<void> {
    if (processing.noResume) return;
    const prcIds: number[] = [];
    for (let outer: Processing | undefined = processing; outer; outer = outer.parentPrcRef) {
      outer.noResume = true;
      prcIds.push(outer.prcId);
    }
    await this._repository.disableResumeProcessing(prcIds);
  },

  async disableResumeProcessingAfterLogout(): Promise<void> {
    await this._repository.disableResumeProcessing();
  },

  /** Takes back all that waits for a confirmation. */
  async abortPreliminaryProcessings(): Promise<void> {
    await whileBusy(false, async () => {
      const prcIds = await this._repository.getProcessingsBySendState(SendState.SEND_STATE_PRELIMINARY);
      for (const prcId of prcIds) await this.abortProcessing(new Processing(prcId));
    });
  },
} satisfies ThisType<Model>;
