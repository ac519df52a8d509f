/*
 * Passes the update parameters, such as the last request time, on to the request for contacts.
 */
import { Service } from '../core/dependencyInjection';
import { MdArrayManager } from './mdArrayManager';

/** People that can be called. */
@Service()
export class MdContacts extends MdArrayManager {
  constructor() {
    super('contacts', { request: (model, parameters) => model.requestContactsMasterData(parameters) });
  }
}
