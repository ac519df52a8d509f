import type { TransactionMatch } from '../../model/data/groupage/transactionMatch';
import { OrderState } from '../../model/data/orderState';
import type { Job } from '../../model/data/task/job';
import type { Unit } from '../../model/data/task/unit';
import type { GroupageVm } from '../groupageVm';
import type { Entry } from './findSuccessor';
import { type EditListSettings, isSame, makeCondition, type Visibility } from './visibility';

const isDone = ({ currentStatus }: Job | Unit): boolean => currentStatus.orderState >= OrderState.FINISHED;

function collect<Parent, Child>(
  parents: readonly Parent[],
  childrenOf: (parent: Parent) => readonly Child[],
): Child[] {
  const children: Child[] = [];
  for (const parent of parents) for (const child of childrenOf(parent)) children.push(child);
  return children;
}

/** Returns the items in the same order, but finished ones last. */
const doneLast = <Item extends Job | Unit>(items: readonly Item[]): Item[] => [
  ...items.filter((item) => !isDone(item)),
  ...items.filter(isDone),
];

const parentOf = (entry: Entry): Entry | undefined => (entry as Partial<Job>).parent?.()[0];

/**
 * Whether a finished item stays visible, because the driver works on it, on something directly below it, or on a stop.
 *
 * @param withRelatives also returns true if the driver works on the task above the item, or on another item below that
 * task
 */
function isNear(item: Job | Unit, active: Entry, withRelatives: boolean): boolean {
  const [parent, activeParent] = [parentOf(item), parentOf(active)];
  if (!activeParent || isSame(item, active) || isSame(item, activeParent)) return true;
  return withRelatives && (!parent || isSame(parent, activeParent) || isSame(parent, active));
}

/** The list in which the driver works on consignments and packages. */
export const editList = {
  /** Returns the packages of stops that are shown as one. A package of two stops is included twice. */
  getUnitsForTraMatchCon(group: TransactionMatch): Unit[] {
    return collect(this.getJobsForTraMatchCon(group), (job) => job.unit());
  },

  getJobsForTraMatchCon(group: TransactionMatch): Job[] {
    return collect(group, (stop) => stop.job());
  },

  getJobOrUnitVisible(
    item: Job | Unit | null | undefined,
    settings?: EditListSettings | null,
    context?: Partial<Visibility> | null,
  ): boolean {
    if (!item) return false;
    const { activeData, doneElementsHidden, hideDoneFunc, hideContinousFunc } = this._completeVisibility(
      'getJobOrUnitVisible',
      settings,
      context,
    );
    if (hideContinousFunc(item) === true) return false;
    if (!doneElementsHidden || hideDoneFunc(item) !== true) return true;
    const { jobEditList } = settings ?? {};
    return !!activeData && isNear(item, activeData, !!jobEditList && !jobEditList.hideSiblingsAndChilds);
  },

  /**
   * Whether stops that are shown as one are visible. While finished items are hidden, at least one package must be
   * visible.
   */
  getTraMatchConVisible(
    group: TransactionMatch | null | undefined,
    settings?: EditListSettings | null,
    context?: Partial<Visibility> | null,
  ): boolean {
    if (!group) return false;
    const full = this._completeVisibility('getJobOrUnitVisible', settings, context);
    if (!full.doneElementsHidden) return true;
    return this.getUnitsForTraMatchCon(group).some((unit) => this.getJobOrUnitVisible(unit, settings, full));
  },

  /**
   * Returns all conditions by which entries are visible. Conditions that are missing in `context` come from the module
   * and the settings.
   */
  _completeVisibility(
    functionName: string,
    settings?: EditListSettings | null,
    context?: Partial<Visibility> | null,
  ): Visibility {
    const { hideDoneElements, hideDoneCondition, hideContiniuosCondition } = settings?.jobEditList ?? {};
    const isHidden = this.doneElementsHidden;
    if (context?.doneElementsHidden === undefined && isHidden() === undefined) isHidden(!!hideDoneElements);
    const make = (name: string, text?: string) => makeCondition(text, name, this.baseVm, functionName);
    return {
      activeData: context?.activeData ?? this.activeData(),
      doneElementsHidden: context?.doneElementsHidden ?? isHidden()!,
      hideDoneFunc: context?.hideDoneFunc ?? make('hideDoneCondition', hideDoneCondition),
      hideContinousFunc:
        context?.hideContinousFunc ?? make('hideContiniuosCondition', hideContiniuosCondition),
    };
  },

  /**
   * Returns stops, consignments and packages in one list. Each entry is followed by the entries below it, unless it is
   * folded.
   *
   * @param levels the levels to include
   */
  getFlatEditListArray(levels: string | readonly string[], settings?: EditListSettings | null): Entry[] {
    const context = this._completeVisibility('getFlatEditListArray', settings);
    const { enabled, sortJobByOrderState, sortUnitByOrderState } = settings?.sortCriterias ?? {};
    const flat: Entry[] = [];
    /** Adds the visible entries to the list, each with its index among them. */
    const show = <Shown extends Entry>(
      entries: readonly Shown[],
      isVisible: (entry: Shown) => boolean,
      showBelow?: (entry: Shown) => void,
    ) => {
      entries.filter(isVisible).forEach((entry, index) => {
        entry.meta?.index(index);
        flat.push(entry);
        showBelow?.(entry);
      });
    };
    const isVisible = (item: Job | Unit) => this.getJobOrUnitVisible(item, settings, context);
    const showUnits = (units: readonly Unit[]) =>
      show(enabled && sortUnitByOrderState ? doneLast(units) : units, isVisible);
    const showJobs = (jobs: readonly Job[]) =>
      show(enabled && sortJobByOrderState ? doneLast(jobs) : jobs, isVisible, (job) => {
        if (levels.includes('uni') && job.meta?.extended()) showUnits(job.unit());
      });
    const showTasks = (getJobs: () => readonly Job[], getUnits: () => readonly Unit[]) => {
      if (levels.includes('job')) showJobs(getJobs());
      else if (levels.includes('uni')) showUnits(getUnits());
    };

    const set = this.data();
    if (!levels.includes('tra')) showTasks(set.job, set.uni);
    else
      show(
        set.traMatchCon(),
        (group) => this.getTraMatchConVisible(group, settings, context),
        (group) => {
          if (group[0]?.meta?.extended())
            showTasks(
              () => this.getJobsForTraMatchCon(group),
              () => this.getUnitsForTraMatchCon(group),
            );
        },
      );
    return flat;
  },
} satisfies ThisType<GroupageVm>;
