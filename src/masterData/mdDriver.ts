/*
 * Passes the update parameters on to the request for drivers, whose list is sorted by "No" by
 * default.
 */
import { Service } from '../core/dependencyInjection';
import { MdArrayManager } from './mdArrayManager';

/** The drivers that the back-end knows. */
@Service()
export class MdDriver extends MdArrayManager {
  constructor() {
    super('driver', {
      request: (model, parameters) => model.requestDriverMasterData(false, parameters),
      sortedBy: 'No',
    });
  }
}
