/*
 * Applies pushes about coupled vehicles to the registration of this device. Each action logs the
 * push, compares its vehicle numbers with the registered ones, and only logs the mismatch if they
 * do not fit. The comparison differs: coupling accepts the own vehicle in either place, a new
 * couple state only in the first, and decoupling also looks at the trailer.
 */
import { Container } from '../core/dependencyInjection';
import { CoupleState } from '../model/data/coupleState';
import { Registration } from '../model/registration/registration';
import { RegistrationType } from '../model/utils/appConstants';
import { logSupportAnswer, toJsonText } from './supportLog';

interface CouplePush {
  VehicleNo1?: string;
  VehicleNo2?: string;
  LoadingUnitNo1?: string;
  LoadingUnitNo2?: string;
  FromTime?: string;
  ToTime?: string;
}

const logCouple = (text: string, couple: CouplePush): void =>
  logSupportAnswer(text, {
    vehicleNo1: toJsonText(couple.VehicleNo1),
    vehicleNo2: toJsonText(couple.VehicleNo2),
  });

/** Logs that a push concerns another vehicle than the registered one, for example because it is late. */
function logOtherVehicle(vehicleNo: string): void {
  logSupportAnswer('invalid vehicle no', { currentVehicle: toJsonText(vehicleNo) });
}

/** The push names two vehicles. If one of them is the registered vehicle, registers the other one as its trailer. */
async function coupleVehicle(couple: CouplePush): Promise<void> {
  logCouple('vehicleCoupled', couple);
  const registration = Container.get(Registration);
  const vehicleNo = registration.getVehicleNo();
  const vehicles = [couple.VehicleNo1, couple.VehicleNo2];
  if (!vehicles.includes(vehicleNo)) {
    logOtherVehicle(vehicleNo);
    return;
  }
  // The index is 0 or 1 here, because the check above has excluded -1. If A is registered and the
  // push names A and B, index 0 selects B; if it names B and A, index 1 selects B as well.
  const trailer = vehicles[vehicles.indexOf(vehicleNo) === 0 ? 1 : 0];
  if (!trailer) return;
  // Awaited, so that the event below is sent after the trailer has been set, and not at all if
  // this fails.
  await registration.setTrailer(trailer, trailer, RegistrationType.SERVER_PUSH);
  registration.vehicleCoupleChanged({ event: 'coupleTrailer', dataType: 'No' });
}

/** Decouples the trailer, unless another trailer has been coupled since the push was sent. */
function decoupleVehicle(couple: CouplePush): void {
  logCouple('vehicleDecoupled', couple);
  const registration = Container.get(Registration);
  const vehicleNo = registration.getVehicleNo();
  // A push may name the trailer by its number or by its registration number, so both count as
  // present.
  const present = [vehicleNo, registration.getTrailerNo(), registration.getTrailerRegNo()];
  // A missing number counts as a match. With vehicle A and trailer B, a push for A and B or for A
  // alone decouples, but one for A and C is only logged.
  if ([couple.VehicleNo1, couple.VehicleNo2].every((no) => !no || present.includes(no)))
    registration.vehicleCoupleChanged({ event: 'decoupleTrailer', dataType: 'No' });
  else logOtherVehicle(vehicleNo);
}

function changeCoupleState(couple: CouplePush): void {
  const { VehicleNo1, VehicleNo2, LoadingUnitNo1, LoadingUnitNo2, FromTime = '', ToTime = '' } = couple;
  logSupportAnswer('coupleStateChanged', {
    vehicleNo1: toJsonText(VehicleNo1),
    vehicleNo2: toJsonText(VehicleNo2),
    loadingUnitNo1: toJsonText(LoadingUnitNo1),
    loadingUnitNo2: toJsonText(LoadingUnitNo2),
  });
  const registration = Container.get(Registration);
  const vehicleNo = registration.getVehicleNo();
  if (VehicleNo1 !== vehicleNo) {
    logOtherVehicle(vehicleNo);
    return;
  }
  // The push has no branch or type for a loading unit, so these stay empty, as does a missing
  // number.
  const toUnit = (loadingUnitNo = '') => ({ loadingUnitNo, loadingUnitBranch: '', loadingUnitType: '' });
  registration.coupleStateChanged(
    Object.assign(new CoupleState(), {
      vehicleNo,
      trailerNo: VehicleNo2 ?? '',
      loadingUnit1: toUnit(LoadingUnitNo1),
      loadingUnit2: toUnit(LoadingUnitNo2),
      fromTime: FromTime,
      toTime: ToTime,
    }),
  );
}

/**
 * Only `vehicleCoupled` returns a promise, so its caller has to handle a rejection; the other two
 * finish before they return.
 */
export const couplingActions = {
  vehicleCoupled: coupleVehicle,
  vehicleDecoupled: decoupleVehicle,
  coupleStateChanged: changeCoupleState,
};
