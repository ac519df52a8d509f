/*
 * Answers queries about vehicles from the array that the base class manages. New data pass through
 * `setData`, which then tells listeners about them. Trucks and trailers come from one sorted list,
 * which a setting can split by group. For proximity, the back-end returns vehicle numbers, and
 * these select entries from a list of the caller.
 */
import type { MdVehicle as Contract } from '../contracts/mdVehicle';
import { Inject, Service } from '../core/dependencyInjection';
import { Signal } from '../core/signal';
import { type MasterDataEntry, MdArrayManager } from './mdArrayManager';
import { MdSettings } from './mdSettings';

/** The vehicles that the back-end knows. */
@Service()
export class MdVehicle extends MdArrayManager implements Contract {
  @Inject(() => MdSettings) readonly mdSettings!: MdSettings;
  /** Dispatched when there are new data. */
  readonly changedEvent = new Signal();

  constructor() {
    super('vehicle', { request: (model, parameters) => model.requestVehicleMasterData(parameters) });
  }

  /**
   * The event follows the base class's own handling, so that listeners which query this object
   * find the new data.
   */
  override setData(data: MasterDataEntry[]): void {
    super.setData(data);
    this.changedEvent.dispatch();
  }

  getVehicle(keyPath?: string): MasterDataEntry[] {
    return this.ofGroup('TRUCK', keyPath);
  }

  getTrailer(keyPath?: string): MasterDataEntry[] {
    return this.ofGroup('TRAILER', keyPath);
  }

  /** Returns the vehicles of a list that are within `radius`, by positions that are at most `maxAge` minutes old. */
  async getVehicleIdsInProximity(
    radius: number,
    maxAge: number,
    group: string,
    vehicles: MasterDataEntry[],
  ): Promise<MasterDataEntry[]> {
    return this.filterVehicleList(
      await this.model.requestVehicleIdsInProximity(radius, maxAge, group),
      vehicles,
    );
  }

  /**
   * The result has the order of `vehicles`, not of the answer: numbers 3 and 1 select from
   * vehicles 1, 2, 3 the entries 1 and 3. A number that occurs twice in the answer yields its
   * vehicle twice.
   */
  filterVehicleList(inProximity: { VehicleNo: string }[], vehicles: MasterDataEntry[]): MasterDataEntry[] {
    const findAll = (vehicle: MasterDataEntry) =>
      inProximity.filter(({ VehicleNo }) => VehicleNo === vehicle.No).map(() => vehicle);
    return vehicles.reduce<MasterDataEntry[]>((found, vehicle) => found.concat(findAll(vehicle)), []);
  }

  /**
   * If the setting is off, the group is ignored, so `getVehicle` and `getTrailer` return the same
   * vehicles.
   */
  private ofGroup(group: string, keyPath = 'RegistrationNo'): MasterDataEntry[] {
    const vehicles = this.sorted(keyPath);
    const isFiltered = this.mdSettings.getSettings('core.masterData.useGroupFilterForVehicle');
    return isFiltered ? vehicles.filter((vehicle) => vehicle.Group === group) : vehicles;
  }
}
