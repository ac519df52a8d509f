import { Model as ModelContract } from '../../contracts/model';
import { Registration as RegistrationContract } from '../../contracts/registration';
import { Container } from '../../core/dependencyInjection';
import { Model } from '../model';
import { delegatedMembers } from '../modelParts';
import { Registration } from '../registration/registration';
import { appServices, recreateModelParts } from './recreateModelParts';

const table: Readonly<Record<string, readonly string[] | undefined>> = delegatedMembers;

/**
 * Returns a model with new parts. Each given member replaces a service of the model, or a member that the model
 * delegates to one of its parts. Such a member is replaced in the part itself, so that other parts use it as well. All
 * other services are the real ones, created when they are first needed.
 */
export function modelWith(members: Partial<Record<keyof Model, unknown>>): Model {
  recreateModelParts();
  const given: Readonly<Record<string, unknown>> = members;
  const define = (object: object, name: string) =>
    Object.defineProperty(object, name, { value: given[name], writable: true, configurable: true });
  const services = Container.getInjectionsOf(Model);
  const replacedIn = (service: string) => (table[service] ?? []).filter((name) => name in given);

  for (const { propName, propType } of services)
    if (propName in given) Container.provide<unknown>(propType, () => given[propName]);
    else if (appServices.includes(propName) && replacedIn(propName).length > 0) {
      const service: object = Object.create(Container.get(propType) as object);
      Container.provide<unknown>(propType, () => service);
    }
  const model = Object.create(Model.prototype) as Model;
  Container.provide(ModelContract, () => model);
  Container.provide(RegistrationContract, () => Container.get(Registration));
  for (const { propName, propType } of services) {
    for (const name of propName in given ? [] : replacedIn(propName))
      define(Container.get(propType) as object, name);
    // Looks the service up only once. Otherwise, work left over from an earlier test would use the services of the
    // present test.
    let service: unknown;
    const get = () => {
      service ??= Container.get(propType);
      return service;
    };
    Object.defineProperty(model, propName, { get, configurable: true });
  }
  for (const name of Object.keys(given))
    if (!services.some(({ propName }) => propName === name)) define(model, name);
  return model;
}
