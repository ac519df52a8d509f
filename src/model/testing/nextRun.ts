import { Container } from '../../core/dependencyInjection';
import { Parts } from '../contents';

/** These belong to the whole app. Tests give them anew where they have to. */
export const ofTheApp: readonly string[] = ['appStack', 'repository', 'webService'];

/** The next model has its parts anew, as after a restart of the app. */
export function forgetLastRun(): void {
  for (const { propName, propType } of Container.getInjectionsOf(Parts))
    if (!ofTheApp.includes(propName))
      Container.provide<unknown>(propType, () => new (propType as new () => unknown)());
}
