import { type ObservableArray, observable, observableArray } from 'knockout';
import { ignoreError } from '../../../core/ignoreError';
import { parseOr } from '../../../core/json';
import { waitAtMost } from '../../../core/waitAtMost';
import type { BaseVm } from '../../../viewmodel/baseVm';

/**
 * The answer of the back-end can add to what is registered. The device knows the vehicle without it, and tells it again
 * when the call fails: the driver does not wait for a network that is silent.
 */
const LONGEST_ANSWER = 3000;

const toPlate = (text?: string): string => (text ?? '').toUpperCase().trim();

/** What was entered on this device before, and whatever it is stored as. */
async function load<Value>(viewmodel: BaseVm, name: string, fallback: Value): Promise<Value> {
  return parseOr(await viewmodel.loadPersistantData(name), fallback);
}

/** The plates and the mileage that were entered on this device. */
export const makeRememberedPlates = (viewmodel: BaseVm) => {
  const { registration, vehicleCheck } = viewmodel;
  const savedVehicleRegNos = observableArray<string>();
  const savedTrailerRegNos = observableArray<string>();
  const savedVehicleMileage = observable<number | string | undefined>(0);
  const store = (name: string, value: unknown) => viewmodel.savePersistantData(name, JSON.stringify(value));

  async function remember(plates: ObservableArray<string>, name: string, plate: string): Promise<void> {
    if (!plate || plates().includes(plate)) return;
    plates([...plates(), plate].sort());
    await store(name, plates());
  }

  function forget(plates: ObservableArray<string>, name: string, plate: string): true {
    plates.remove(plate);
    store(name, plates()).catch(ignoreError);
    return true;
  }

  return {
    savedVehicleRegNos,
    savedTrailerRegNos,
    savedVehicleMileage,

    async loadRegNos(): Promise<void> {
      const [vehicles, trailers, mileage] = await Promise.all([
        load<string[]>(viewmodel, 'vehicleRegNos', []),
        load<string[]>(viewmodel, 'trailerRegNos', []),
        load<number | string>(viewmodel, 'vehicleMileage', 0),
      ]);
      savedVehicleRegNos(Array.isArray(vehicles) ? vehicles : []);
      savedTrailerRegNos(Array.isArray(trailers) ? trailers : []);
      savedVehicleMileage(mileage);
    },

    /** Takes over what the driver entered; restoring, what is known already. Here a vehicle's number is its plate. */
    async saveRegNos(restore = false): Promise<void> {
      if (!restore) {
        registration.vehicleRegNo(toPlate(registration.vehicleRegNo()));
        registration.trailerRegNo(toPlate(registration.trailerRegNo()));
      }
      registration.vehicleNo(registration.vehicleRegNo());
      registration.trailerNo(registration.trailerRegNo());
      const stored = [
        remember(savedVehicleRegNos, 'vehicleRegNos', registration.vehicleRegNo()),
        remember(savedTrailerRegNos, 'trailerRegNos', registration.trailerRegNo()),
      ];
      if (restore) {
        vehicleCheck.mileage(savedVehicleMileage());
        await Promise.all(stored);
        return;
      }
      savedVehicleMileage(vehicleCheck.mileage());
      stored.push(store('vehicleMileage', savedVehicleMileage()));
      // The device stays registered with its own vehicle while another one is checked.
      if (vehicleCheck.useForUnregisteredVehicle()) {
        await Promise.all(stored);
        return;
      }
      const registering = Promise.all([registration.saveTrailerRegNo(), registration.registerVehicleRegNo()]);
      registering.catch(ignoreError);
      await Promise.all(stored);
      await waitAtMost(LONGEST_ANSWER, registering, undefined);
    },

    removeVehicleRegNo: (plate: string) => forget(savedVehicleRegNos, 'vehicleRegNos', plate),
    removeTrailerRegNo: (plate: string) => forget(savedTrailerRegNos, 'trailerRegNos', plate),
  };
};
