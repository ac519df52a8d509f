// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { dayTour } from '../../../backend/tours';
import { DangerousGoods } from '../../model/data/dangerousGoods';
import { PositionInfo } from '../../model/data/positionInfo';
import { makeTourTasks } from '../../model/data/testing/tourTasks';
import { sumDangerousGoods } from './dangerousGoods';

/**
 * Fields shared by the lines below. Number, substance and packing group form the key
 * '1263|FARBE|II', under which equal goods are added up.
 */
const paint = { unNumber: '1263', substanceName: 'FARBE', packingGroup: 'II', class: '3' };

test('dangerous goods are added up by category and substance, with the amount that is on the vehicle', () => {
  const jobs = makeTourTasks([dayTour]).job();
  const [delivered, onBoard, pickup] = [jobs[0]!, jobs[1]!, jobs[jobs.length - 1]!];
  // Removes the goods that the tour brings along, so that only the lines below count.
  for (const { target } of jobs) target.positionInfo = [];
  const load = (job: typeof delivered, lines: Partial<DangerousGoods>[], movement: unknown) => {
    const dangerousGoodsList = lines.map((line) => Object.assign(new DangerousGoods(), paint, line));
    job.target.positionInfo = [Object.assign(new PositionInfo(), { dangerousGoodsList })];
    job.currentStatus.master = { server: { flags: { movement } } };
  };
  // A movement at a delivery means unloaded: the 12.7 count towards the total, but not towards the
  // loaded amount.
  load(delivered, [{ weight: '12.7', transportCategory: '2', points: 30, multiplier: 3 }], true);
  // Not moved, so still on the vehicle: 0.1 + 0.2 is rounded to 0.3. 'about 5' does not begin with
  // a number and adds 0, yet it raises the count.
  load(
    onBoard,
    [{ weight: ' 0.1 kg', volume: '0.2', transportCategory: '2', points: 3 }, { weight: 'about 5' }],
    undefined,
  );
  // At a loading checkpoint a movement means loaded, so the 7 are on the vehicle. The empty
  // category keeps them out of `categories`.
  load(pickup, [{ weight: '7', unNumber: '1950', transportCategory: '' }], true);

  const { categories, totals } = sumDangerousGoods(jobs);
  expect(categories).toEqual({ 2: { weight: 12.8, volume: 0.2, multiplier: 3, points: 33 } });
  // 12.7 + 0.3 gives 13 for the first key, from three lines.
  expect(totals).toEqual({
    '1263|FARBE|II': { ...paint, dangerousText: [], totalAmount: 13, loadedAmount: 0.3, count: 3 },
    '1950|FARBE|II': {
      ...{ ...paint, unNumber: '1950', dangerousText: [] },
      ...{ totalAmount: 7, loadedAmount: 7, count: 1 },
    },
  });
});
