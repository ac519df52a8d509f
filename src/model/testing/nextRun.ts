import { Container } from '../../core/dependencyInjection';
import { Parts } from '../contents';

/** Services that belong to the whole app. Tests replace them only where they need new ones. */
export const ofTheApp: readonly string[] = ['appStack', 'repository', 'webService'];

/** Makes the next model create all of its parts again, as after a restart of the app. */
export function forgetLastRun(): void {
  for (const { propName, propType } of Container.getInjectionsOf(Parts))
    if (!ofTheApp.includes(propName))
      Container.provide<unknown>(propType, () => new (propType as new () => unknown)());
}
