/*
 * Gives the base class the back-end request for subcontractors and `Name` as the field to sort by.
 */
import { Service } from '../core/dependencyInjection';
import { MdArrayManager } from './mdArrayManager';

/** Companies that drive on behalf of others. */
@Service()
export class MdSubcontractor extends MdArrayManager {
  constructor() {
    super('subcontractor', {
      request: (model, parameters) => model.requestSubcontractorMasterData(false, parameters),
      sortedBy: 'Name',
    });
  }
}
