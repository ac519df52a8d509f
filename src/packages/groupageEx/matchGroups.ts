import type { GroupageSet } from '../../model/data/groupage/groupageSet';
import type { TransactionMatch } from '../../model/data/groupage/transactionMatch';
import { OrderState } from '../../model/data/orderState';
import type { Process } from '../../model/data/task/process';
import type { Transaction } from '../../model/data/task/transaction';
import type { GroupageModule } from './groupageEx';

const isChecked = (group: TransactionMatch): boolean => group.meta?.checked() === true;

const hasNotArrived = ({ currentStatus }: Transaction) =>
  currentStatus.orderState < OrderState.ARRIVED &&
  !currentStatus.dateList.some(({ recType }) => recType === 'ARRIVAL');

/** Functions for groups of stops that are shown as one stop, and for the groups that the driver has selected. */
export const matchGroups = {
  getCountCheckedTraInDataSet: (set: GroupageSet): number =>
    set
      .traMatchCon()
      .filter(isChecked)
      .reduce((sum, group) => sum + group.length, 0),

  getCountCheckedTraInProcColl: (tours: readonly Process[]): number =>
    tours.reduce((sum, tour) => sum + tour.traMatchCon().filter(isChecked).length, 0),

  isScannedItemInCheckedTraMatchCon(stop: Transaction): boolean {
    return this.groupage
      .data()
      .pro()
      .some((tour) => tour.traMatchCon().some((group) => group.includes(stop) && isChecked(group)));
  },

  getTraMatchConByTra(stop: Transaction): TransactionMatch | undefined {
    return this.groupage
      .data()
      .traMatchCon()
      .find((group) => group.includes(stop));
  },

  getScannedItemTraMatchConIds(stop: Transaction, isWithoutArrival?: boolean): string[] | undefined {
    const group = this.getTraMatchConByTra(stop);
    if (!group) return undefined;
    return isWithoutArrival ? this.getTraIdsWithNoArrival(group) : group.map(({ taskRefId }) => taskRefId);
  },

  getTraIdsWithNoArrival(stops?: readonly Transaction[]): string[] {
    return (stops ?? this.groupage.data().tra()).filter(hasNotArrived).map(({ taskRefId }) => taskRefId);
  },

  getTraMatchConFilter: <T extends object>(list: readonly T[], field: keyof T, value: unknown): T[] =>
    list.filter((entry) => entry[field] === value),
} satisfies ThisType<GroupageModule>;
