// @vitest-environment jsdom
/**
 * A driver works, pauses work and continues it, the app is killed, and the dispatcher changes the plan, all in random
 * order. At the end of the day, the back-end has exactly the work that the driver has finished.
 */
import { beforeEach, test, vi } from 'vitest';
import { dayTour } from '../../backend/tours';
import { createRandom, listSeeds } from '../core/testing/random';
import { everyLevel } from '../settings/builders/levels';
import { startDay } from './testing/startDay';
import { WorkingDay } from './testing/workingDay';

const work = ['begin', 'report', 'end', 'abort', 'abort'] as const;
const steps = [...work, 'replan', 'sort', 'restart', 'reload', 'changeLorry'] as const;
const pauses = ['pause', 'pause', 'goOn'] as const;

/** A setting with which consignments that are added during the day replace others. */
const replaceRule =
  '/-9\\d+$/.test(item.taskRefId) && items.find((task) => !task.toTime && /-2(@|$)/.test(task.taskRefId))';

/** A small tour, so that the driver and the dispatcher often change the same tasks. */
const tour = {
  ...dayTour,
  stops: dayTour.stops.slice(0, 4).map((stop) => ({
    ...stop,
    consignments: stop.consignments
      .slice(0, 2)
      .map((job) => ({ ...job, packages: job.packages.slice(0, 1) })),
  })),
};

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date', 'performance'], shouldAdvanceTime: true });
  return () => vi.useRealTimers();
});

test.each(listSeeds(8))('the back-end gets exactly the finished work on random day %i', async (seed) => {
  const [isPausing, isSilent, isReplacing] = [1, 2, 4].map((bit) => (seed & bit) !== 0);
  const groupage = {
    enablePausedProcessing: isPausing,
    silentUpdateRule: everyLevel(String(isSilent)),
    updateReplaceRule: { job: isReplacing ? replaceRule : '' },
  };
  const day = new WorkingDay(await startDay(groupage, tour), createRandom(seed));
  const often = ['report', 'report', 'end', 'replan'] as const;
  for (let step = 0; step < 40; step++) {
    await day[day.pick([...steps, ...often, ...(isPausing ? pauses : [])])!]();
    await day.check();
  }
  await day.finish();
  day.compare();
});
