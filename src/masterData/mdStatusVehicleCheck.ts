import { Service } from '../core/dependencyInjection';
import { MdCheckStatus } from './mdCheckStatus';

/** The catalogue of the vehicle check. */
@Service()
export class MdStatusVehicleCheck extends MdCheckStatus {
  constructor() {
    super('statusVehicleCheck');
  }
}
