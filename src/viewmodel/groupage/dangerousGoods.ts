import { readDecimal } from '../../core/numbers';
import type { DangerousGoods } from '../../model/data/dangerousGoods';
import type { Job } from '../../model/data/task/job';
import { isLoadingCheckpoint } from '../../model/utils/groupage';
import type { GroupageVm } from '../groupageVm';

/** Returns the sums of a transport category, which begin at 0. */
const newCategory = () => ({ weight: 0, volume: 0, multiplier: 0, points: 0 });

type Goods = Pick<DangerousGoods, 'unNumber' | 'dangerousText' | 'substanceName' | 'class' | 'packingGroup'>;

interface GoodsTotal extends Goods {
  totalAmount: number;
  /** The amount that is on the vehicle now. */
  loadedAmount: number;
  count: number;
}

export interface DangerousGoodsTotals {
  categories: Record<string, ReturnType<typeof newCategory>>;
  /** Sums by UN number, substance and packing group. */
  totals: Record<string, GoodsTotal>;
}

/** Returns the number at the beginning of a text, or 0 if there is none. */
const amountOf = (text: string): number => readDecimal(text) || 0;

/** Adds decimals. Rounded, because the sum could have many inexact digits. */
const sum = (a: number, b: number): number => Math.round((a + b) * 1000) / 1000;

/**
 * Whether the goods are on the vehicle: they were loaded at a loading checkpoint, or not yet unloaded at another one.
 */
const isLoaded = ({ checkpoint, currentStatus }: Job): boolean =>
  isLoadingCheckpoint(checkpoint) === (currentStatus.master.server?.flags?.movement === true);

export function sumDangerousGoods(jobs: readonly Job[]): DangerousGoodsTotals {
  const { categories, totals }: DangerousGoodsTotals = { categories: {}, totals: {} };
  const add = (line: DangerousGoods, isOnVehicle: boolean) => {
    const [weight, volume] = [amountOf(line.weight), amountOf(line.volume)];
    if (line.transportCategory) {
      categories[line.transportCategory] ??= newCategory();
      const category = categories[line.transportCategory]!;
      category.weight = sum(category.weight, weight);
      category.volume = sum(category.volume, volume);
      category.multiplier += line.multiplier || 0;
      category.points += line.points || 0;
    }
    const { unNumber, dangerousText, substanceName, class: kind, packingGroup } = line;
    const key = [unNumber, substanceName, packingGroup].join('|');
    totals[key] ??= {
      ...{ totalAmount: 0, loadedAmount: 0, count: 0 },
      ...{ unNumber, dangerousText, substanceName, class: kind, packingGroup },
    };
    const total = totals[key]!;
    total.count++;
    total.totalAmount = sum(total.totalAmount, weight + volume);
    if (isOnVehicle) total.loadedAmount = sum(total.loadedAmount, weight + volume);
  };
  for (const job of jobs)
    for (const { dangerousGoodsList } of job.target.positionInfo)
      for (const line of dangerousGoodsList) add(line, isLoaded(job));
  return { categories, totals };
}

export const dangerousGoods = {
  getDangerousGoodsTotals(): DangerousGoodsTotals {
    return sumDangerousGoods(this.data().job());
  },
} satisfies ThisType<GroupageVm>;
