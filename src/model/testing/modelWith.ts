import { Model } from '../model';

/** The operations of the model on these members alone. */
export function modelWith(members: Partial<Record<keyof Model, unknown>>): Model {
  const model = Object.create(Model.prototype) as Model;
  // Some of them are there already, and cannot be written.
  for (const [name, value] of Object.entries({ _log: () => undefined, ...members }))
    Object.defineProperty(model, name, { value, writable: true, enumerable: true, configurable: true });
  return model;
}
