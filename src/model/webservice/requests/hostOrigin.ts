/*
 * Describes the origin of a report, either from the current registration or from the sender stored
 * with a message. Both ways drop empty values and serialize the addressee in its active form.
 */
import { isTruthy, keep } from '../../../core/fields';
import type { HostRecord } from '../../../core/objectSerializer';
import type { MessageSender } from '../../data/message';
import type { Registration } from '../../data/registrationRecord';
import type { RequestContext } from './requestContext';

type OriginContext = Pick<RequestContext, 'serializer' | 'actsForHub'>;

/** Returns who reports something, and with which device and vehicle. */
export function hostOrigin(
  registration: Registration,
  { serializer, actsForHub }: OriginContext,
  isTrailer = false,
): HostRecord {
  const { comObj, hubComObj, vehicle, trailer, driver, coDriver, subcontractor, user } = registration;
  // Null unless the context acts for the hub, so a registered hub has no effect otherwise.
  const actingHub = actsForHub ? hubComObj : null;
  // The hub is only the fallback: a valid comObj wins even when acting for the hub. The label
  // below, however, comes from the acting hub whenever there is one.
  const addressee = [comObj, actingHub].find((candidate) => candidate?.valid);
  return {
    ...keep(isTruthy, {
      ComObj: serializer.serialize(addressee, 'ComObjectActive'),
      DeviceId: registration.deviceId,
      VehicleId: vehicle?.vehicleNo && (isTrailer ? trailer : vehicle).vehicleNo,
      DriverId: driver?.driverNo,
      CoDriverId: coDriver?.driverNo,
      Subcontractor: subcontractor?.subcontractorNo,
      User: user?.userName,
      Branch: registration.branch,
      Tour: registration.tourNo,
      Label: (actingHub ?? registration).label,
    }),
    System: 'QORE',
  };
}

/**
 * Takes all values from the sender itself, so a later change of registration does not alter them.
 */
export const hostSender = (sender: MessageSender, { serializer }: OriginContext): HostRecord =>
  keep(isTruthy, {
    ComObj: sender.comObj?.valid && serializer.serialize(sender.comObj, 'ComObjectActive'),
    DeviceId: sender.deviceId,
    VehicleId: sender.vehicleNo,
    DriverId: sender.driverNo,
    Subcontractor: sender.subcontractor,
    Branch: sender.branch,
    Tour: sender.tour,
  });
