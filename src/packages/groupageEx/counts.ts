/*
 * Selects and sums tasks, packages and transport units by order state, label, relation or kind.
 * Most functions work on the items they are given and return a list or a number without changing
 * anything. `getStatusForJobs` and `getTotals` instead read the loaded data through `this` and put
 * their results into the state of the module, where pages find them.
 */
import { readDecimal } from '../../core/numbers';
import { OrderState } from '../../model/data/orderState';
import type { PositionInfo } from '../../model/data/positionInfo';
import type { GroupageModule } from './groupageEx';
import { type Item, type Items, orderStateOf, tasksOf, toItems } from './items';

interface MasterElement {
  refIdLabel?: string;
}
/**
 * Both the target and the current status are read as this type: the labels come from the target,
 * the elements from the status. All fields are optional, as a unit may lack them.
 */
interface UnitValues {
  masterRefIdLabel?: string;
  subMasterRefIdLabel?: string;
  masterElement?: MasterElement | null;
  subMasterElement?: MasterElement | null;
}

/**
 * The minimum is inclusive, so a unit whose order state equals it is part of the result.
 */
const unitsFrom = (item: Item, minimum: number) =>
  tasksOf(item, 'uni').filter((unit) => orderStateOf(unit) >= minimum);

/**
 * Builds a counter for one kind of label. The two arguments name the field to compare in the
 * target and the element to compare in the status.
 */
const findByLabel =
  (target: 'masterRefIdLabel' | 'subMasterRefIdLabel', current: 'masterElement' | 'subMasterElement') =>
  (item: Item | null | undefined, label: string, minimum: number): Item[] => {
    // Without this check, an empty label would match units whose own label is empty.
    if (!item || !label) return [];
    return unitsFrom(item, minimum).filter(
      (unit) =>
        (unit.target as UnitValues)[target] === label ||
        (unit.currentStatus as UnitValues)[current]?.refIdLabel === label,
    );
  };

/**
 * A missing list or number counts as 0, so positions with 2, no number and 3 give 5.
 */
const sumTransportUnits = ({ target }: Item) =>
  (target.positionInfo ?? []).reduce((sum, info) => sum + (info.numberOfTransportUnits || 0), 0);

/** Functions that count tasks, such as the finished ones. Some return a list, because pages read its length. */
export const counts = {
  countItemsByOrderState: (item: Item, level: string, minimum: number): Item[] =>
    tasksOf(item, level).filter((child) => orderStateOf(child) >= minimum),

  countItemsByMasterRefId: findByLabel('masterRefIdLabel', 'masterElement'),
  countItemsBySubMasterRefId: findByLabel('subMasterRefIdLabel', 'subMasterElement'),

  countItemsByRelationType: (
    item: Item | null | undefined,
    value: string | undefined,
    recType: string,
    _all?: boolean,
  ): Item[] => {
    // A missing value has to stop here, because it would otherwise equal the missing value of
    // units that have no such relation.
    if (!item || !value) return [];
    return tasksOf(item, 'uni').filter(({ currentStatus }) => {
      const relations = currentStatus.receiverRouting?.relationList ?? [];
      // Only the first relation of the type is compared, even if a later one has the value.
      return relations.find((relation) => relation.recType === recType)?.value === value;
    });
  },

  countPackingUnitsByOrderState: (item: Item, minimum: number): Item[] =>
    unitsFrom(item, minimum).filter(({ target }) => target.hasFlag('IS_PACKING_UNIT')),

  countNormalUnitsByOrderState: (item: Item, minimum: number): Item[] =>
    unitsFrom(item, minimum).filter(({ target }) => !target.hasFlag('IS_PACKING_UNIT')),

  /** Returns the number of groups for each checkpoint. */
  getReducedArray(groups: readonly (readonly Item[])[]): Record<string, number> {
    const sums: Record<string, number> = {};
    // The first item stands for its group, and empty groups are skipped. Groups that start at the
    // checkpoints A, A and B give 2 for A and 1 for B.
    for (const [first] of groups) if (first) sums[first.checkpoint] = (sums[first.checkpoint] ?? 0) + 1;
    return sums;
  },

  getStatusForJobs(): true {
    const statuses: GroupageModule['statusCount'] = {};
    for (const job of this.groupage.data().job())
      for (const { currentStatus } of job.unit()) {
        const { value, master } = currentStatus;
        const text = (master as { text?: string }).text;
        // The first unit with a status value supplies the text for it, and later units only raise
        // the count.
        statuses[value] ??= { count: 0, text };
        statuses[value].count++;
      }
    // The counts are replaced as a whole, so repeated calls do not add up. `statusCount` is no
    // observable, so a page is not told of the change.
    this.statusCount = statuses;
    return true;
  },

  getUnitCountForJobs(jobs: Items): { unitCounter: number; numberOfTransportUnits: number } {
    const counter = { unitCounter: 0, numberOfTransportUnits: 0 };
    for (const job of toItems(jobs)) {
      // The state of the job decides, and then all its units count, whatever their own states. A
      // finished job with 3 units and positions of 2 and 4 transport units gives 3 and 6.
      if (orderStateOf(job) < OrderState.FINISHED) continue;
      counter.unitCounter += tasksOf(job, 'uni').length;
      counter.numberOfTransportUnits += sumTransportUnits(job);
    }
    return counter;
  },

  // Uses the counter in the status instead of counting units. Missing and negative counters add
  // nothing: 5, -1 and none give 5.
  getUnitCountForJobsByProcess: (jobs: Items): number =>
    toItems(jobs).reduce((sum, { currentStatus }) => sum + Math.max(0, currentStatus.unitCounter ?? 0), 0),

  getLessQuantity({ target, currentStatus }: Item): number | undefined {
    const [first] = target.positionInfo ?? [];
    // Compares the first position only, and the sign is lost: 10 planned and 12 counted give 2, as
    // do 12 and 10. Without positions the result is undefined.
    return first && Math.abs(first.numberOfTransportUnits - (currentStatus.unitCounter ?? 0));
  },

  /** Returns the type of the transport units, or "CO" if there are several types. */
  countTransportUnitType(positions?: readonly PositionInfo[] | null): string | undefined {
    if (!positions?.length) return '';
    // Positions without a type are left out, so they do not turn a single type into "CO". If no
    // position has a type, the result is undefined, not the empty string for missing positions.
    const types = new Set(positions.map(({ transportUnitType }) => transportUnitType).filter(Boolean));
    return types.size > 1 ? 'CO' : [...types][0];
  },

  getTotalWeightByNo(
    target: { positionInfo?: readonly PositionInfo[] } | null | undefined,
    no: string,
  ): number {
    let sum = 0;
    for (const { dangerousGoodsList } of target?.positionInfo ?? [])
      for (const { unNumber, weight } of dangerousGoodsList)
        if (unNumber === no) sum += readDecimal(weight) || 0;
    return sum;
  },

  // A part that is missing from the totals leaves its observable at the earlier value.
  getTotals(): void {
    const { categories, totals } = this.groupage.getDangerousGoodsTotals();
    if (categories) this.categories(categories);
    if (totals) this.unTotals(totals);
  },
} satisfies ThisType<GroupageModule>;
