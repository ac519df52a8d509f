/*
 * Turns the back-end's answer to a registration into the driver, vehicle, user and similar objects
 * of the app. `readRegistrationAnswer` hands each section that can have a validity period to
 * `readPart`, which skips a missing section and copies the period onto the object that the given
 * reader has made. The main driver and vehicle get extra fields through readers of their own,
 * whereas the co-driver and the second device use the plain ones.
 */
import { type DateTime, parseDateTime } from '../../../core/date';
import { isPresent, isTruthy, keep } from '../../../core/fields';
import type { WebServiceMapper } from '../../../core/objectMapper';
import { ComObject } from '../../data/comObject';
import { type Driver, DriverLicenseCheck } from '../../data/driver';
import { RegistrationAddInfo } from '../../data/registrationAddInfo';
import type { Subcontractor } from '../../data/subcontractor';
import { User } from '../../data/user';
import type { Fleet, Vehicle } from '../../data/vehicle';
import { fill, readDriver, readSubcontractor, readVehicle } from '../registered';

/** The period of a registration. `toTime` is only set if the back-end has ended it. */
interface Validity {
  fromTime?: DateTime;
  toTime?: DateTime;
}

/** The registration of a device at the back-end. */
export interface RegistrationAnswer {
  comObj?: ComObject & Validity;
  /** If the answer contains no fleets, the vehicle keeps its present ones. */
  vehicle?: Omit<Vehicle, 'fleets'> & { fleets?: Fleet[] };
  subcontractor?: Subcontractor;
  user?: User;
  driver?: Driver;
  registrationAddInfo?: RegistrationAddInfo;
  coDriver?: Driver;
  /** The kind of another device in the same vehicle, such as "ZK3" or "ZKP". */
  secondDeviceOnVehicleType?: string;
  secondDeviceRegistration?: Pick<RegistrationAnswer, 'vehicle' | 'driver' | 'coDriver'>;
}

// biome-ignore lint/suspicious/noExplicitAny: what the back-end sends
type Host = any;

/** Reads a part of the answer and its validity. Returns undefined if the part is missing. */
function readPart<T extends Validity>(host: Host, read: (host: Host) => T): T | undefined {
  if (!host) return undefined;
  const part = read(host);
  // The period is written onto the object that `read` has returned, so `read` must make a new
  // object for each call and not hand out a shared one.
  if (host.FromTime) part.fromTime = parseDateTime(host.FromTime);
  if (host.ToTime) part.toTime = parseDateTime(host.ToTime);
  return part;
}

/**
 * `null` and a missing list both give an empty list. An empty text such as `No: ''` leaves out
 * `no` altogether, but `branchNo`, `name` and `type` are set whatever their value is.
 */
export const mapVehicleMasterDataFleetData = (fleets?: Host[] | null): Fleet[] =>
  (fleets ?? []).map(({ BranchNo, Name, Type, Description, No, PostCode, Street }) => ({
    branchNo: BranchNo,
    name: Name,
    type: Type,
    ...keep(isTruthy, { description: Description, no: No, postCode: PostCode, street: Street }),
  }));

function readLicenseCheck({ Severity, Type, Appointments }: Host): DriverLicenseCheck {
  const check = new DriverLicenseCheck();
  if (Severity) check.severity = Severity;
  // Only a driving licence check has its appointment read, and only the first of the list. For
  // another type this is `false`, and just the severity is kept.
  const appointment = Type === 'CHECK_DRIVING_LICENCE' && Appointments?.[0]?.Appointment;
  if (appointment) check.appointment = parseDateTime(appointment);
  return check;
}

function readMainDriver(host: Host): Driver {
  const driver = fill(readDriver(host), host, { preferredLanguage: 'PreferredLanguage' });
  if (host.DriverLicenseCheckTask) driver.driverLicenseCheck = readLicenseCheck(host.DriverLicenseCheckTask);
  return driver;
}

function readMainVehicle(host: Host): NonNullable<RegistrationAnswer['vehicle']> {
  // A missing list stays undefined, whereas an empty one is truthy and becomes `[]`, so a caller
  // can tell "nothing said about fleets" from "no fleets".
  const fleets = host.Fleets && mapVehicleMasterDataFleetData(host.Fleets);
  return Object.assign(readVehicle(host), { vehicleExternalNo: host.ExternalNo ?? 0, fleets });
}

export function readRegistrationAnswer(result: Host, mapper: WebServiceMapper): RegistrationAnswer {
  const { AddInfo, SecondDeviceOnVehicle, SecondDeviceRegistration: second } = result;
  // The object is only created if `AddInfo` has a driver, as nothing else of `AddInfo` is read.
  const addInfo = AddInfo?.Driver && new RegistrationAddInfo();
  if (addInfo) fill(addInfo.driver, AddInfo.Driver, { name: 'Name', phone: 'PhoneNo' });
  return keep(isPresent, {
    comObj: readPart<ComObject & Validity>(result.ComObj, (host) =>
      mapper.map(host, new ComObject(), 'comObject'),
    ),
    vehicle: readPart(result.Vehicle, readMainVehicle),
    subcontractor: readPart(result.Subcontractor, readSubcontractor),
    user: readPart(result.User, (host) => fill(new User(), host, { userName: 'Name' })),
    driver: readPart(result.Driver, readMainDriver),
    registrationAddInfo: addInfo,
    coDriver: readPart(result.CoDriver, readDriver),
    secondDeviceOnVehicleType: SecondDeviceOnVehicle?.Type,
    secondDeviceRegistration:
      second &&
      keep(isPresent, {
        vehicle: readPart(second.Vehicle, readVehicle),
        driver: readPart(second.Driver, readDriver),
        coDriver: readPart(second.CoDriver, readDriver),
      }),
  });
}
