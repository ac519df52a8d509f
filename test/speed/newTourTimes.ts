/** Runs in the page: starts the whole app, and measures how long it needs to fetch tours. */
import { Container } from '../../src/core/dependencyInjection';
import { WebServiceClient } from '../../src/model/webservice/client';
import { count, fetchTour, started, toursRead } from '../browser/tourDayPage';
import { followAnswers } from './followAnswers';

export { register } from '../browser/tourDayPage';

/** Milliseconds from the opening of the page until the app has started, and until it has read the stored tours. */
export const startTime = started.then(() => performance.now());
export const readingTime = toursRead.then(() => performance.now());

/** Returns the milliseconds from the answer until everything is stored. */
export async function timeFetch(packages: number): Promise<number> {
  let answered = 0;
  const unfollow = followAnswers(Container.get(WebServiceClient), () => {
    answered = performance.now();
  });
  await fetchTour().finally(unfollow);
  const time = performance.now() - answered;
  for (const [, , , stored] of await count())
    if (stored !== packages) throw new Error(`${stored} packages are there`);
  return time;
}
