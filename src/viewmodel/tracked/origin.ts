import type { Registration } from '../../model/data/registrationRecord';
import type { RegistrationFields } from '../registration/fields';

/** Copies everything that is registered on the device to an origin. Returns whether there was anything. */
export function fillOrigin(origin: Registration, registration: RegistrationFields): boolean {
  const comObj = registration.comObj();
  if (comObj?.valid) origin.comObj = comObj;
  const facts: [holder: object, name: string, value: string][] = [
    [origin.vehicle, 'vehicleNo', registration.vehicleNo()],
    [origin.driver, 'driverNo', registration.driverId()],
    [origin.coDriver, 'driverNo', registration.coDriverId()],
    [origin, 'deviceId', registration.deviceId()],
    [origin, 'branch', registration.branch()],
    [origin.subcontractor, 'subcontractorNo', registration.subcontractorNo()],
    [origin, 'tourNo', registration.tourNo()],
  ];
  const known = facts.filter(([, , value]) => value);
  for (const [holder, name, value] of known) Object.assign(holder, { [name]: value });
  return !!comObj?.valid || known.length > 0;
}
