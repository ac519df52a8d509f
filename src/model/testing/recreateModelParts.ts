import { Container } from '../../core/dependencyInjection';
import { ModelParts } from '../modelParts';

/** Services that belong to the whole app. Tests replace them only where they need new ones. */
export const appServices: readonly string[] = ['appStack', 'repository', 'webService'];

/** Makes the next model create all of its parts again, as after a restart of the app. */
export function recreateModelParts(): void {
  for (const { propName, propType } of Container.getInjectionsOf(ModelParts))
    if (!appServices.includes(propName))
      Container.provide<unknown>(propType, () => new (propType as new () => unknown)());
}
