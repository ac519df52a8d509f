import { Processing } from '../data/task/processing';
import type { UnfinishedProcessing } from '../repository/unfinishedProcessings';

/** A processing that was open when the app ended, and that a screen can continue. */
export interface ResumableProcessing extends UnfinishedProcessing {
  prcRef: Processing;
  /** The outer processing, in which this one was begun. */
  parentPrc?: ResumableProcessing;
}

/**
 * Finds the processings that a screen can continue: those with `resumeData`, and their outer ones.
 *
 * @returns the innermost of them, and the ids of those that cannot be continued, beginning with the inner ones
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
