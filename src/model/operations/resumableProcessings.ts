import { ignoreError } from '../../core/ignoreError';
import type { Image } from '../data/image';
import { Processing } from '../data/task/processing';
import { taskLevels } from '../data/taskLevel';
import type { Model } from '../model';
import { SendState } from '../repository/sendState';
import type { UnfinishedProcessing } from '../repository/unfinishedProcessings';

/** Work that was open when the app ended, and with which a screen can go on. */
export interface ResumableProcessing extends UnfinishedProcessing {
  prcRef: Processing;
  /** Within which it was begun. */
  parentPrc?: ResumableProcessing;
}

/**
 * A screen can go on where it has left data for that. What it was begun within stays, too.
 *
 * @returns the innermost ones, and the ids of those with which nobody can go on, from within
 */
export function findResumable(unfinished: readonly UnfinishedProcessing[]): {
  resumable: ResumableProcessing[];
  lost: number[];
} {
  let kept = unfinished;
  const lost: number[] = [];
  for (let isPruned = true; isPruned; ) {
    const parents = new Set(kept.map(({ parentPrcId }) => parentPrcId));
    const isLost = ({ prcId, resumeData }: UnfinishedProcessing) => !parents.has(prcId) && !resumeData;
    const gone = kept.filter(isLost);
    lost.push(...gone.map(({ prcId }) => prcId));
    kept = kept.filter((processing) => !isLost(processing));
    isPruned = gone.length > 0;
  }
  const entries = kept.map((processing): ResumableProcessing => {
    const { prcId, preliminary, tasks } = processing;
    return { ...processing, prcRef: Object.assign(new Processing(prcId), { preliminary, tasks }) };
  });
  const parents = new Set<ResumableProcessing>();
  for (const entry of entries) {
    const parent = entries.find(({ prcId }) => prcId === entry.parentPrcId);
    if (!parent) continue;
    entry.parentPrc = parent;
    entry.prcRef.parentPrcRef = parent.prcRef;
    parents.add(parent);
  }
  return { resumable: entries.filter((entry) => !parents.has(entry)), lost };
}

export const resumableProcessings = {
  /** Takes back what was open when the app ended, unless a screen can go on with it. */
  async check4ResumableProcessings(): Promise<void> {
    let lost: readonly number[];
    if (this.mdSettings.getSettings('core.groupage.resumeAfterReboot')) {
      const found = findResumable(await this._repository.loadUnfinishedProcessings());
      this._resumableProcessings = found.resumable;
      lost = found.lost;
    } else {
      lost = await this._repository.getProcessingsBySendState(SendState.SEND_STATE_IN_PROGRESS);
    }
    // What cannot be taken back must not keep the app from starting.
    await this._savePhotosOf(lost).catch(ignoreError);
    for (const prcId of lost) await this._repository.abortProcessing(prcId).catch(ignoreError);
  },

  /** As when the driver takes work back himself: its photos wait for the next one. */
  async _savePhotosOf(prcIds: readonly number[]): Promise<void> {
    if (prcIds.length === 0 || !this.mdSettings.getSettings('imageCapture.useImagePool')) return;
    const images = new Map<unknown, Image>();
    (await this._repository.loadGroupageData(taskLevels)).forEachItem(({ currentStatus }) => {
      if (!prcIds.includes(currentStatus.dbProcessingId ?? 0)) return;
      for (const image of currentStatus.image) images.set(image.id, image);
    });
    await this._repository.saveImagesToPool(Array.from(images.values()));
  },

  getResumableProcessings(): readonly ResumableProcessing[] {
    return this._resumableProcessings;
  },
} satisfies ThisType<Model>;
