import { Service } from '../core/dependencyInjection';
import { MdArrayManager } from './mdArrayManager';

/** The kinds of events that drivers add to the tachograph's archive. */
@Service()
export class MdDddDriverEvent extends MdArrayManager {
  constructor() {
    super('dddDriverEvent', {
      request: (model) => model.requestDddDriverEventMasterData(false),
      sortedBy: 'Type',
    });
  }
}
