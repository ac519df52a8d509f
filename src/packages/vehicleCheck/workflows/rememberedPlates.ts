import { type ObservableArray, observable, observableArray } from 'knockout';
import { moment } from '../../../core/date';
import { ignoreError } from '../../../core/ignoreError';
import { parseOr } from '../../../core/json';
import { waitAtMost } from '../../../core/waitAtMost';
import { ENTERED_VEHICLES, isPast } from '../../../model/data/unfinishedCheck';
import { isSamePlate, toPlate } from '../../../model/registration/vehicleNames';
import type { BaseVm } from '../../../viewmodel/baseVm';
import { LONGEST_ANSWER, offersLastVehicle, takesTypedVehicle } from './checkSettings';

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
  let savedMileagePlate = '';
  /** The app has ended while the driver checked them. */
  let entered: { vehicle: string; trailer: string; time: string } | null = null;
  /** The vehicle whose mileage the driver sees without having typed it. */
  let offeredPlate: string | undefined;
  let enteredPlate = '';
  const store = (name: string, value: unknown) => viewmodel.savePersistantData(name, JSON.stringify(value));

  async function remember(plates: ObservableArray<string>, name: string, plate: string): Promise<void> {
    if (!plate || plates().includes(plate)) return;
    plates([...plates(), plate].sort());
    await store(name, plates());
  }

  /** In one write: when the app ends between two, the next vehicle is offered the mileage of another. */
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
    // What the driver has typed in this check stays when he comes back to the page.
    if (shown && String(shown) !== String(vehicleCheck.offeredMileage)) return;
    enteredPlate = registration.vehicleRegNo();
    offeredPlate = enteredPlate;
    vehicleCheck.offeredMileage = mileage;
    vehicleCheck.mileage(mileage);
  }

  // It goes when another vehicle is entered, and comes back with its own. What was typed stays.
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
      entered = others && !isPast(others) ? others : null;
    },

    /** Takes over what the driver entered; restoring, what is known already. Here a vehicle's number is its plate. */
    async saveRegNos(restore = false): Promise<void> {
      if (!restore) {
        registration.vehicleRegNo(toPlate(registration.vehicleRegNo()));
        registration.trailerRegNo(toPlate(registration.trailerRegNo()));
        registration.dropOffers();
        // Where the device stays with its vehicle, another one is only checked.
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
        // Within a check it is the same vehicle, by whatever plate the back-end knows it.
        const isKnown =
          !!vehicleCheck.mileage() || isSamePlate(savedMileagePlate, registration.vehicleRegNo());
        offerMileage(isKnown ? savedVehicleMileage() : 0);
        await Promise.all(stored);
        return;
      }
      // From now on it is what the driver has entered.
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
      // The answer can add to what is registered. When the call fails, the device makes it again.
      await waitAtMost(LONGEST_ANSWER, registering, undefined);
    },

    removeVehicleRegNo: (plate: string) => forget(savedVehicleRegNos, 'vehicleRegNos', plate),
    removeTrailerRegNo: (plate: string) => forget(savedTrailerRegNos, 'trailerRegNos', plate),
  };
};
