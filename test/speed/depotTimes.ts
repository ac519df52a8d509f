/** Runs in the page: fetches all tours of the device, and measures how long the page is busy. */
import { Container } from '../../src/core/dependencyInjection';
import { ObjectFactory } from '../../src/core/objectFactory';
import { WebServiceMapper } from '../../src/core/objectMapper';
import { recordClasses } from '../../src/model/data/recordClasses';
import { WebServiceClient } from '../../src/model/webservice/client';
import { mappings } from '../../src/model/webservice/mapping';
import { createWebService } from '../../src/model/webservice/testing/requestTools';
import { followAnswers } from './followAnswers';

/** In milliseconds. */
export interface DepotTimes {
  /** The time to parse the answer, which cannot be interrupted. The other times do not include it. */
  parsing: number;
  /** The time from the answer to the finished set. */
  reading: number;
  /** The longest time for which the page could not react. */
  gap: number;
}

export async function fetchDepot(packages: number): Promise<DepotTimes> {
  Container.get(ObjectFactory).initialize([recordClasses]);
  Container.get(WebServiceMapper).initialize([mappings]);
  const webService = createWebService();
  const client = Container.get(WebServiceClient);
  client.initialize('QORE', 'MorvellApp');
  client.setBackendUrl(`${location.origin}/DataServices/`);

  const times = { parsing: 0, reading: 0, gap: 0 };
  let lastTick = performance.now();
  const tick = () => {
    const now = performance.now();
    times.gap = Math.max(times.gap, now - lastTick);
    lastTick = now;
  };
  const { port1, port2 } = new MessageChannel();
  port1.onmessage = () => {
    tick();
    port2.postMessage(undefined);
  };

  const { parse } = JSON;
  const parseTimed: typeof parse = (...text) => {
    tick();
    const parsed = parse(...text);
    times.parsing += performance.now() - lastTick;
    lastTick = performance.now();
    return parsed;
  };
  let answered = 0;
  const unfollow = followAnswers(client, () => {
    answered = performance.now();
    lastTick = answered;
    port2.postMessage(undefined);
    JSON.parse = parseTimed;
  });
  try {
    const { update } = await webService.getGroupageData(true, '');
    tick();
    times.reading = performance.now() - answered - times.parsing;
    if (update.uni().length !== packages) throw new Error(`${update.uni().length} packages have arrived`);
    return times;
  } finally {
    port1.close();
    JSON.parse = parse;
    unfollow();
  }
}
