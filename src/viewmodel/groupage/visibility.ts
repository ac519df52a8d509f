import { compileExpression } from '../../core/codeBinder';
import { reportExpression } from '../../core/settingsExpression';
import type { Job } from '../../model/data/task/job';
import type { Unit } from '../../model/data/task/unit';
import { reader } from './evaluate';
import type { Entry } from './findSuccessor';

type Condition = (item: Job | Unit) => unknown;

/** The conditions by which entries of the edit list are visible. */
export interface Visibility {
  activeData: Entry | undefined;
  doneElementsHidden: boolean;
  /** Whether an item counts as finished. */
  hideDoneFunc: Condition;
  /** Whether an item is always hidden. */
  hideContinousFunc: Condition;
}

/** The settings of a checkpoint for the edit list. All members may be missing. */
export interface EditListSettings {
  jobEditList?: {
    hideDoneElements?: boolean;
    hideDoneCondition?: string;
    hideContiniuosCondition?: string;
    /** Whether finished items beside and below the active entry stay hidden. */
    hideSiblingsAndChilds?: boolean;
  };
  sortCriterias?: { enabled?: boolean; sortJobByOrderState?: boolean; sortUnitByOrderState?: boolean };
}

/**
 * Returns a condition of the settings. An invalid one is never true, and is logged only once, not for each of thousands
 * of packages.
 */
export function makeCondition(
  text: string | undefined,
  name: string,
  self: object,
  functionName: string,
): Condition {
  if (!text) return () => false;
  let isReported = false;
  const attempt = <Result>(read: () => Result, reporter: string): Result | undefined => {
    try {
      return read();
    } catch (error) {
      if (!isReported)
        reportExpression(error, { ...reader, functionName: reporter, fault: `${name} Syntax: ` });
      isReported = true;
      return undefined;
    }
  };
  const holds = attempt(() => compileExpression(text, ['item', 'self']), functionName);
  return (item) => attempt(() => holds?.(item, self), 'getJobOrUnitVisible');
}

/** Compares ids, because the same task may also be present in an older set. */
export const isSame = (a: Entry, b: Entry): boolean => String(a.getId()) === String(b.getId());
