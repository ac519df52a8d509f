import { type ObservableArray, observable, observableArray } from 'knockout';
import { moment } from '../../../core/date';
import { ignoreError } from '../../../core/ignoreError';
import { parseOr } from '../../../core/json';
import { waitAtMost } from '../../../core/waitAtMost';
import { ENTERED_VEHICLES, isExpired } from '../../../model/data/unfinishedCheck';
import { isSamePlate, toPlate } from '../../../model/registration/vehicleNames';
import type { BaseVm } from '../../../viewmodel/baseVm';
import { ANSWER_TIMEOUT, offersLastVehicle, takesTypedVehicle } from './checkSettings';

/** Loads a value that was entered on this device before. Returns `fallback` if there is none or it cannot be read. */
async function load<Value>(viewmodel: BaseVm, name: string, fallback: Value): Promise<Value> {
  return parseOr(await viewmodel.loadPersistantData(name), fallback);
}

/** The plates and the mileage that were entered on this device. */
export const makeRememberedPlates = (viewmodel: BaseVm) => {
  const { registration, vehicleCheck } = viewmodel;
  const savedVehicleRegNos = observableArray<string>();
  const savedTrailerRegNos = observableArray<string>();
  const savedVehicleMileage = observable<number | string | undefined>(0);
  let savedMileagePlate = '';
  /** The vehicles of a check during which the app was killed. */
  let entered: { vehicle: string; trailer: string; time: string } | null = null;
  /**
   * The plate of the vehicle whose mileage was filled in by the page. Undefined if the driver has confirmed the
   * mileage.
   */
  let offeredPlate: string | undefined;
  let enteredPlate = '';
  const store = (name: string, value: unknown) => viewmodel.savePersistantData(name, JSON.stringify(value));

  async function remember(plates: ObservableArray<string>, name: string, plate: string): Promise<void> {
    if (!plate || plates().includes(plate)) return;
    plates([...plates(), plate].sort());
    await store(name, plates());
  }

  /**
   * Stores mileage and plate in one write. If the app were killed between two writes, the mileage would be offered for
   * the wrong vehicle.
   */
  const storeMileage = () =>
    viewmodel.model.savePersistantGroup(
      'vehicleMileage',
      new Map([
        ['vehicleMileage', JSON.stringify(savedVehicleMileage() ?? 0)],
        ['vehicleMileageRegNo', JSON.stringify(registration.vehicleRegNo())],
      ]),
    );

  function forget(plates: ObservableArray<string>, name: string, plate: string): true {
    plates.remove(plate);
    store(name, plates()).catch(ignoreError);
    return true;
  }

  function offerMileage(mileage?: number | string): void {
    const shown = vehicleCheck.mileage();
    // A mileage that the driver has typed in this check stays when the page opens again.
    if (shown && String(shown) !== String(vehicleCheck.offeredMileage)) return;
    enteredPlate = registration.vehicleRegNo();
    offeredPlate = enteredPlate;
    vehicleCheck.offeredMileage = mileage;
    vehicleCheck.mileage(mileage);
  }

  // If the page has filled in a mileage, it is cleared when another plate is entered, and filled in again when the
  // former plate is entered again. A mileage that the driver has typed stays.
  registration.vehicleRegNo.subscribe((plate) => {
    if (offeredPlate === undefined || isSamePlate(plate, enteredPlate)) return;
    enteredPlate = plate;
    const { mileage, offeredMileage } = vehicleCheck;
    const shown = mileage();
    if (isSamePlate(plate, offeredPlate)) mileage(Number(shown) ? shown : offeredMileage);
    else if (String(shown) === String(offeredMileage)) mileage(0);
  });

  return {
    offerMileage,
    savedVehicleRegNos,
    savedTrailerRegNos,
    savedVehicleMileage,

    async loadRegNos(): Promise<void> {
      const [vehicles, trailers, mileage, mileagePlate, others] = await Promise.all([
        load<string[]>(viewmodel, 'vehicleRegNos', []),
        load<string[]>(viewmodel, 'trailerRegNos', []),
        load<number | string>(viewmodel, 'vehicleMileage', 0),
        load<string>(viewmodel, 'vehicleMileageRegNo', ''),
        load<typeof entered>(viewmodel, ENTERED_VEHICLES, null),
      ]);
      savedVehicleRegNos(Array.isArray(vehicles) ? vehicles : []);
      savedTrailerRegNos(Array.isArray(trailers) ? trailers : []);
      savedVehicleMileage(mileage);
      savedMileagePlate = mileagePlate;
      entered = others && !isExpired(others) ? others : null;
    },

    /**
     * Applies and stores the plates and the mileage that the driver entered. With `restore`, it fills the page with the
     * remembered values instead. In both cases, each plate is also used as the number of its vehicle.
     */
    async saveRegNos(restore = false): Promise<void> {
      if (!restore) {
        registration.vehicleRegNo(toPlate(registration.vehicleRegNo()));
        registration.trailerRegNo(toPlate(registration.trailerRegNo()));
        registration.dropOffers();
        // If the device keeps its registered vehicle, another one is only checked, not registered.
        if (registration.registration.keepsVehicle())
          vehicleCheck.useForUnregisteredVehicle(!registration.takeOwnVehicle());
        if (vehicleCheck.useForUnregisteredVehicle()) registration.dropHiddenTrailer();
      } else if (entered) {
        registration.vehicleRegNo(entered.vehicle);
        registration.trailerRegNo(entered.trailer);
      } else if (savedMileagePlate && offersLastVehicle(viewmodel))
        registration.vehicleRegNo(savedMileagePlate);
      registration.vehicleNo(registration.vehicleRegNo());
      registration.trailerNo(registration.trailerRegNo());
      const stored = [
        remember(savedVehicleRegNos, 'vehicleRegNos', registration.vehicleRegNo()),
        remember(savedTrailerRegNos, 'trailerRegNos', registration.trailerRegNo()),
      ];
      if (restore) {
        // The last mileage belongs to this vehicle if the plates are the same, or if the check already has a mileage.
        // In the second case, the back-end may have changed the plate.
        const isKnown =
          !!vehicleCheck.mileage() || isSamePlate(savedMileagePlate, registration.vehicleRegNo());
        offerMileage(isKnown ? savedVehicleMileage() : 0);
        await Promise.all(stored);
        return;
      }
      // From now on, the mileage counts as typed by the driver.
      offeredPlate = undefined;
      savedVehicleMileage(vehicleCheck.mileage());
      stored.push(storeMileage());
      // The device stays registered with its own vehicle while another one is checked.
      if (vehicleCheck.useForUnregisteredVehicle()) {
        const [vehicle, trailer] = [registration.vehicleRegNo(), registration.trailerRegNo()];
        const time = moment().toISOString();
        if (takesTypedVehicle(viewmodel)) stored.push(store(ENTERED_VEHICLES, { vehicle, trailer, time }));
        await Promise.all(stored);
        return;
      }
      const registering = Promise.all([registration.saveTrailerRegNo(), registration.registerVehicleRegNo()]);
      registering.catch(ignoreError);
      await Promise.all(stored);
      // Waits for the answer, because it can complete the registration. If the request fails, the device repeats it
      // later.
      await waitAtMost(ANSWER_TIMEOUT, registering, undefined);
    },

    removeVehicleRegNo: (plate: string) => forget(savedVehicleRegNos, 'vehicleRegNos', plate),
    removeTrailerRegNo: (plate: string) => forget(savedTrailerRegNos, 'trailerRegNos', plate),
  };
};
