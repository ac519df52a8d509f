import { Service } from '../core/dependencyInjection';
import { MdCheckStatus } from './mdCheckStatus';

/** The catalogue of the check lists that a configuration may contain. */
@Service()
export class MdStatusForChecklist extends MdCheckStatus {
  constructor() {
    super('statusForChecklist');
  }
}
