import { Service } from '../core/dependencyInjection';
import { MdArrayManager } from './mdArrayManager';

/** Templates of tours. */
@Service()
export class MdReducedRepOrders extends MdArrayManager {
  constructor() {
    super('reducedRepOrders', {
      request: (model, parameters) => model.requestReducedRepOrdersMasterData(parameters),
      sortedBy: 'Description',
    });
  }

  getReducedRepOrders(keyPath?: string) {
    return this.sorted(keyPath);
  }
}
