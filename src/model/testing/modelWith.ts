import { Model } from '../model';

/** The operations of the model on these members alone. */
export const modelWith = (members: Partial<Record<keyof Model, unknown>>): Model =>
  Object.assign(Object.create(Model.prototype), { _log: () => undefined }, members);
