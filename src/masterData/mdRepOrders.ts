import { Service } from '../core/dependencyInjection';
import { MdArrayManager } from './mdArrayManager';

/** Templates of orders. */
@Service()
export class MdRepOrders extends MdArrayManager {
  constructor() {
    super('repOrders', {
      request: (model, parameters) => model.requestRepOrdersMasterData(parameters),
      sortedBy: 'Description',
    });
  }

  getRepOrders(keyPath?: string) {
    return this.sorted(keyPath);
  }
}
