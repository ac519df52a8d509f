import { Model as ModelContract } from '../../contracts/model';
import { Registration as RegistrationContract } from '../../contracts/registration';
import { Container } from '../../core/dependencyInjection';
import { contents } from '../contents';
import { Model } from '../model';
import { Registration } from '../registration/registration';
import { forgetLastRun, ofTheApp } from './nextRun';

const table: Readonly<Record<string, readonly string[] | undefined>> = contents;

/**
 * A model whose parts are new. Of the services that it consists of, those named here are these members; the others are
 * the real ones, made when somebody needs them. A member that one of its parts hands on is replaced there: other parts
 * find the same.
 */
export function modelWith(members: Partial<Record<keyof Model, unknown>>): Model {
  forgetLastRun();
  const given: Readonly<Record<string, unknown>> = members;
  const define = (object: object, name: string) =>
    Object.defineProperty(object, name, { value: given[name], writable: true, configurable: true });
  const services = Container.getInjectionsOf(Model);
  const replacedIn = (service: string) => (table[service] ?? []).filter((name) => name in given);

  for (const { propName, propType } of services)
    if (propName in given) Container.provide<unknown>(propType, () => given[propName]);
    else if (ofTheApp.includes(propName) && replacedIn(propName).length > 0) {
      const service: object = Object.create(Container.get(propType) as object);
      Container.provide<unknown>(propType, () => service);
    }
  const model = Object.create(Model.prototype) as Model;
  Container.provide(ModelContract, () => model);
  Container.provide(RegistrationContract, () => Container.get(Registration));
  for (const { propName, propType } of services) {
    for (const name of propName in given ? [] : replacedIn(propName))
      define(Container.get(propType) as object, name);
    // Once it is there, it stays: what an earlier test has left running works on the services of that test.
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
