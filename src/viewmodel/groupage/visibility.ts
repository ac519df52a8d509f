import { compileExpression } from '../../core/codeBinder';
import { reportExpression } from '../../core/settingsExpression';
import type { Job } from '../../model/data/task/job';
import type { Unit } from '../../model/data/task/unit';
import { reader } from './evaluate';
import type { Entry } from './findSuccessor';

type Condition = (item: Job | Unit) => unknown;

/** What decides whether entries of the edit list are seen. */
export interface Visibility {
  activeData: Entry | undefined;
  doneElementsHidden: boolean;
  /** Tells what counts as done. */
  hideDoneFunc: Condition;
  /** Tells what is never shown. */
  hideContinousFunc: Condition;
}

/** What the settings of a checkpoint say of the edit list. All of it may be missing. */
export interface EditListSettings {
  jobEditList?: {
    hideDoneElements?: boolean;
    hideDoneCondition?: string;
    hideContiniuosCondition?: string;
    /** While the driver works on something, what is done beside or below it stays hidden. */
    hideSiblingsAndChilds?: boolean;
  };
  sortCriterias?: { enabled?: boolean; sortJobByOrderState?: boolean; sortUnitByOrderState?: boolean };
}

/**
 * A condition of the settings. A broken one holds for nothing, and is logged once, not for each of thousands of
 * packages.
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

/** Also when one of them belongs to an older set. */
export const isSame = (a: Entry, b: Entry): boolean => String(a.getId()) === String(b.getId());
