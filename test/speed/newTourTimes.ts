/** Runs in the page: the whole app fetches tours. */
import { Container } from '../../src/core/dependencyInjection';
import { WebServiceClient } from '../../src/model/webservice/client';
import { count, fetchTour, started } from '../browser/tourDayPage';

export { register } from '../browser/tourDayPage';

/** Whoever drives the page from outside keeps it busy with a copy of the answer for a while. */
const COPYING = 1000;

/** In milliseconds after the page was opened. */
export const startTime = started.then(() => performance.now());

/** Gives the milliseconds from the answer until all is stored. */
export async function timeFetch(packages: number): Promise<number> {
  const client = Container.get(WebServiceClient);
  const { transport } = client;
  let answered = 0;
  client.transport = async (request) => {
    const answer = await transport(request);
    await new Promise((resolve) => setTimeout(resolve, COPYING));
    answered = performance.now();
    return answer;
  };
  try {
    await fetchTour();
  } finally {
    client.transport = transport;
  }
  const time = performance.now() - answered;
  for (const [, , , stored] of await count())
    if (stored !== packages) throw new Error(`${stored} packages are there`);
  return time;
}
