/** Runs in the page: the whole app fetches tours. */
import { Container } from '../../src/core/dependencyInjection';
import { WebServiceClient } from '../../src/model/webservice/client';
import { count, fetchTour, started, toursRead } from '../browser/tourDayPage';
import { followAnswers } from './followAnswers';

export { register } from '../browser/tourDayPage';

/** In milliseconds after the page was opened. */
export const startTime = started.then(() => performance.now());
export const readingTime = toursRead.then(() => performance.now());

/** Gives the milliseconds from the answer until all is stored. */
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
