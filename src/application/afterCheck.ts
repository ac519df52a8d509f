import { AppStack } from '../core/appStack';
import { Container } from '../core/dependencyInjection';

/**
 * Lets work wait while a vehicle is being checked. The driver signs for the vehicles that he has looked at, and nobody
 * puts others in their place.
 */
export const afterCheck =
  <Values extends unknown[]>(work: (...values: Values) => unknown) =>
  async (...values: Values): Promise<void> => {
    const findCheck = () => Container.get(AppStack).getModulesForWorkflow('vehicleCheck')[0];
    for (let check = findCheck(); check; check = findCheck()) await check.promise.catch(() => undefined);
    await work(...values);
  };
