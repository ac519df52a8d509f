/*
 * Builds the request bodies for checks of vehicles and for checks of the device itself, each from
 * one result or a list of them. Both exported functions turn every result into a record through
 * hostResult, whose AddInfo starts with the origin, position and signatures from
 * hostCircumstances. Vehicle checks then divide the checked objects into vehicles and loading
 * units, while item checks send all of them under the device's number. The two also differ in how
 * a result without a registration gets one: vehicle checks fall back to the argument, item checks
 * to the registration used last.
 */
import { isPresent, isTruthy, keep } from '../../../core/fields';
import type { HostRecord } from '../../../core/objectSerializer';
import { listOf, type OneOrMore } from '../../../core/oneOrMore';
import type { Address } from '../../data/address';
import type { CheckListElement } from '../../data/checkListElement';
import type { CheckListResult } from '../../data/checkListResult';
import type { CoupledLoadingUnit } from '../../data/checkResult';
import type { CheckStatus } from '../../data/checkStatus';
import type { Registration } from '../../data/registrationRecord';
import type { Vehicle } from '../../data/vehicle';
import type { VehicleCheckResult } from '../../data/vehicleCheckResult';
import type { VehicleType } from '../../data/vehicleType';
import { hostGeoposition } from './geoposition';
import { hostCheckStatus } from './hostCheckStatus';
import { hostOrigin } from './hostOrigin';
import { hostCoSigners, hostSigner } from './hostSigners';
import type { RequestContext } from './requestContext';
import { hostVehicleMovement } from './vehicleMovement';

export type AnyCheckResult = VehicleCheckResult | CheckListResult;
type CheckedObject = VehicleType | CheckListElement;

/**
 * The presence of vehicleTypeList alone decides which list is read. A checklist result must
 * therefore never gain a member of that name, or its elementList would no longer be used.
 */
const checkedObjectsOf = (result: AnyCheckResult): readonly CheckedObject[] =>
  'vehicleTypeList' in result ? result.vehicleTypeList() : result.elementList();

const isLoadingUnit = ({ name }: CheckedObject): boolean => name === 'loadingUnit';

/**
 * The caller supplies AddInfo, since its lists differ between vehicle and item checks. An invalid
 * datetime makes toISOString throw, so no request is built at all.
 */
const hostResult = (result: AnyCheckResult, AddInfo: HostRecord): HostRecord => ({
  CheckType: result.checkType,
  Version: result.version,
  Value: result.value,
  DateTime: result.datetime.toISOString(),
  AddInfo,
});

/** Returns who has checked and signed, and where. */
const hostCircumstances = (
  result: AnyCheckResult,
  registration: Registration,
  context: RequestContext,
): HostRecord => ({
  Origin: hostOrigin(registration, context),
  ...(result.geoPos && { Geoposition: hostGeoposition(result.geoPos) }),
  ...keep(isPresent, { Remark: result.remark }),
  Signer: { ...hostSigner(result), Type: 'EMPLOYEE' },
  ...(result.coSignerList.length && { CoSignerList: hostCoSigners(result) }),
});

/**
 * The vehicles whose numbers are sent for a result, either from its registration or entered by
 * hand as unregistered ones.
 */
interface CheckedVehicles {
  truck?: Vehicle | null;
  trailer?: Vehicle | null;
}

/**
 * Converts statuses with the choice about damage states already bound, so that hostVehicle and
 * hostLoadingUnits need not pass it on.
 */
type HostStatuses = (statuses: readonly CheckStatus[]) => HostRecord[];

/**
 * Expects a checked object that is not a loading unit; hostCheck filters those out beforehand. The
 * object's name selects the vehicle and also which safety value of the result applies.
 */
function hostVehicle(
  checked: CheckedObject,
  result: AnyCheckResult,
  vehicles: CheckedVehicles,
  hostStatuses: HostStatuses,
): HostRecord {
  const isTruck = checked.name === 'truck';
  // A name other than truck or trailer finds no vehicle, so No becomes an empty text and
  // RegistrationNo is left out.
  const vehicle = isTruck ? vehicles.truck : checked.name === 'trailer' ? vehicles.trailer : null;
  // If the truck has no number, or no values were entered, mileage and consumption are sent as 0. Otherwise, only the
  // values that were entered are sent.
  const { Mileage, TotalFuelUsed, TotalGasUsed, OperatingHours } = hostVehicleMovement(
    checked,
    vehicles.truck,
  ) ?? { Mileage: 0, TotalFuelUsed: 0, TotalGasUsed: 0 };
  // A mileage of 0 is sent, because isPresent accepts it, but operating hours of 0 are dropped by
  // isTruthy. Operating hours are never sent for a trailer.
  return {
    ...keep(isPresent, { Mileage, TotalFuelUsed, TotalGasUsed }),
    ...(isTruck && keep(isTruthy, { OperatingHours })),
    Type: isTruck ? 'LKW' : 'TRAILER',
    No: vehicle?.vehicleNo ?? '',
    ...keep(isTruthy, { RegistrationNo: vehicle?.vehicleRegNo }),
    OperationalSafety: isTruck ? result.value : result.trailerValue,
    StatusList: hostStatuses(checked.status()),
  };
}

/**
 * Returns the checked loading units. Units that were coupled during the check replace those that were checked
 * separately.
 */
function hostLoadingUnits(result: AnyCheckResult, hostStatuses: HostStatuses): HostRecord[] {
  // Coupled units carry their own statuses, so the checked objects are not consulted once there is
  // at least one. With one coupled unit and two separately checked ones, a single entry is sent.
  const coupled: readonly CoupledLoadingUnit<CheckStatus>[] = result.loadingUnitList();
  if (coupled.length)
    return coupled.map(({ no, type, subType, status }) => ({
      No: no,
      ...keep(isTruthy, { Type: type, SubType: subType }),
      OperationalSafety: result.value,
      StatusList: hostStatuses(status),
    }));
  // The status function is called apart from its object here, so it must not depend on "this".
  return checkedObjectsOf(result)
    .filter(isLoadingUnit)
    .map(({ loadingUnit, status }) => ({
      No: loadingUnit?.equipmentId,
      Type: loadingUnit?.truckType,
      OperationalSafety: result.value,
      StatusList: hostStatuses(status()),
    }));
}

/**
 * Leaving out contacts or passing null omits Contacts from the request, whereas an empty list is
 * still sent as an empty list.
 */
export interface VehicleCheckOptions {
  /** Recipients of the report. */
  contacts?: readonly Address[] | null;
  /** Whether the request includes the states of damages, which are followed over several checks. */
  sendDamageStatus?: boolean;
  /** Prevents the back-end from coupling truck and trailer by itself. */
  suppressAutomaticVehicleCombination?: boolean;
}

/** @param registration used for results that have none of their own */
export function vehicleCheckRequest(
  results: OneOrMore<AnyCheckResult>,
  registration: Registration,
  context: RequestContext,
  { contacts, sendDamageStatus = false, suppressAutomaticVehicleCombination }: VehicleCheckOptions = {},
): { Reqdata: HostRecord } {
  const hostStatuses: HostStatuses = (statuses) =>
    statuses.map((status) => hostCheckStatus(status, sendDamageStatus));

  // Converts one result independently of the others, so the order of the results has no effect on
  // their content.
  const hostCheck = (result: AnyCheckResult): HostRecord => {
    const origin = result.registration ?? registration;
    // Only the vehicles are replaced for an unregistered vehicle. The origin of the check is still
    // taken from the registration.
    const vehicles: CheckedVehicles = result.useForUnregisteredVehicle
      ? { truck: result.unregisteredVehicle, trailer: result.unregisteredTrailer }
      : { truck: origin.vehicle, trailer: origin.trailer };
    const checked = checkedObjectsOf(result);
    const checkedVehicles = checked.filter((object) => !isLoadingUnit(object));
    // A length of 0 spreads to nothing, which leaves the list out. A truck and one loading unit
    // give one entry in each list; loading units alone give an empty VehicleList; no checked
    // objects but two coupled units give only a LoadingUnitList with two entries.
    return {
      ...hostResult(result, {
        ...hostCircumstances(result, origin, context),
        ...(checked.length && {
          VehicleList: checkedVehicles.map((object) => hostVehicle(object, result, vehicles, hostStatuses)),
        }),
        ...((checked.length || result.loadingUnitList().length) && {
          LoadingUnitList: hostLoadingUnits(result, hostStatuses),
        }),
      }),
      ...(contacts && {
        Contacts: contacts.map((contact) => context.serializer.serialize(contact, 'Address')),
      }),
    };
  };

  return {
    Reqdata: {
      ...keep(isPresent, { SuppressAutomaticVehicleCombination: suppressAutomaticVehicleCombination }),
      VehicleCheckList: { VehicleCheckResultElement: listOf(results).map(hostCheck) },
    },
  };
}

/**
 * Returns a request with checks of the device itself. A result without a registration is sent with the registration of
 * the result before it.
 */
export function itemCheckRequest(
  results: OneOrMore<AnyCheckResult>,
  registration: Registration,
  context: RequestContext,
): { Reqdata: HostRecord } {
  // Carried from one result to the next, so the results have to be converted in their given order.
  // If only the second of three results has a registration, the first uses the argument, and the
  // second and third use that of the second.
  let origin = registration;
  const ItemCheckList = listOf(results).map((result) => {
    origin = result.registration ?? origin;
    const checked = checkedObjectsOf(result);
    // Every item gets the device number of the registration in force for this result, and damage
    // states are never included.
    return hostResult(result, {
      ...hostCircumstances(result, origin, context),
      ...(checked.length && {
        ItemList: checked.map(({ status }) => ({
          No: origin.deviceId,
          StatusList: status().map((entry) => hostCheckStatus(entry, false)),
        })),
      }),
    });
  });
  return { Reqdata: { ItemCheckList } };
}
