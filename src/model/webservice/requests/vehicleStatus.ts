/*
 * Builds the request that reports one event of a truck or of its trailer. The `trailer` flag of
 * the status decides which of the two is taken from the registration, and the same flag goes to
 * the origin and to the vehicle record, so that both are made for the same choice. Helpers convert
 * the optional details, and those without a value are left out. Nothing is stored or sent here:
 * the caller gets a plain record.
 */
import type { DateTime } from '../../../core/date';
import { isTruthy, keep } from '../../../core/fields';
import type { HostRecord } from '../../../core/objectSerializer';
import type { Fueling } from '../../data/fueling';
import type { GeoPosition } from '../../data/geoPosition';
import type { KeyValuePairs } from '../../data/keyValuePairs';
import type { Registration } from '../../data/registrationRecord';
import { hostGeoposition } from './geoposition';
import { hostFueling } from './hostFueling';
import { hostKeyValuePairs } from './hostKeyValuePairs';
import { hostOrigin } from './hostOrigin';
import type { RequestContext } from './requestContext';
import { hostVehicleMovement, type MovementValues } from './vehicleMovement';

/** An event of a vehicle, such as a refuelling. */
export interface VehicleStatus extends Omit<MovementValues, 'operatingHours'> {
  value: string;
  datetime: DateTime;
  registration: Registration;
  /** Whether the event is about the trailer. */
  trailer?: boolean;
  fueling?: Fueling | null;
  geoPos?: GeoPosition | null;
  /** The tour to which the event belongs. */
  process?: { refId: string; target?: { refIdLabel: string } | null } | null;
  confirmationId?: string | null;
  keyValuePairs?: KeyValuePairs | null;
}

/**
 * `AddInfoHost` is present even without a target. It is then an empty record.
 */
const hostProcess = ({ refId, target }: NonNullable<VehicleStatus['process']>): HostRecord => ({
  RefId: refId,
  AddInfoHost: target ? { RefIdLabel: target.refIdLabel } : {},
});

export function vehicleStatusRequest(
  status: VehicleStatus,
  context: RequestContext,
): { Reqdata: HostRecord } {
  const { registration, trailer: isTrailer, fueling, geoPos, process, keyValuePairs } = status;
  const vehicle = isTrailer ? registration.trailer : registration.vehicle;
  // The status itself serves as the movement values, because `VehicleStatus` extends
  // `MovementValues`. A truck with a number but no mileage or consumption gets no `Vehicle`. A
  // trailer with a number gets one even then, since its group `TRAILER` already counts as an
  // entry.
  const AddInfo = {
    Origin: hostOrigin(registration, context, isTrailer),
    ...keep(isTruthy, {
      Fueling: fueling && hostFueling(fueling),
      Geoposition: geoPos && hostGeoposition(geoPos),
      Vehicle: hostVehicleMovement(status, vehicle, isTrailer),
      ProcessElementList: process && [hostProcess(process)],
      ConfirmationNo: status.confirmationId,
      KeyValuePairs: keyValuePairs && hostKeyValuePairs(keyValuePairs),
    }),
  };
  return {
    Reqdata: {
      VehicleStatusList: [{ Value: status.value, DateTime: status.datetime.toISOString(), AddInfo }],
    },
  };
}
