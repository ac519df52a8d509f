import { Service } from '../core/dependencyInjection';
import { Signal } from '../core/signal';
import { MdArrayManager } from './mdArrayManager';

export interface VehicleTypeEntry {
  Value: string;
  CompatibleLoadingUnits?: string[] | null;
}

/** The types of vehicles, and which loading units they can carry. */
@Service()
export class MdVehicleType extends MdArrayManager<VehicleTypeEntry> {
  /** Dispatched when there are new data. */
  readonly changedEvent = new Signal();

  constructor() {
    super('vehicleType', { request: (model) => model.requestVehicleTypeMasterData() });
  }

  override setData(data: VehicleTypeEntry[]): void {
    super.setData(data);
    this.changedEvent.dispatch();
  }

  getCompatibleLoadingUnits(value: string): string[] | null {
    const type = this.data.find((entry) => entry.Value === value && entry.CompatibleLoadingUnits);
    return type?.CompatibleLoadingUnits ?? null;
  }
}
