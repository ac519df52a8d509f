import type { Registration as RegistrationRecord } from '../data/registration';
import type { RegistrationAnswer } from '../webservice/task/registrationAnswer';

/** What can change without a new registration. */
export interface LooseItems {
  vehicleRegNo?: string;
  branch?: string;
  preferredLanguage?: string;
}

/** What the device knew when it asked the back-end. */
export interface Asked extends LooseItems {
  /** The answer says what the back-end calls the vehicle; it brings no other one. */
  isVehicleNew?: boolean;
}

export const readLooseItems = ({ vehicle, branch, driver }: RegistrationRecord): LooseItems => ({
  vehicleRegNo: vehicle.vehicleRegNo,
  branch,
  preferredLanguage: driver.preferredLanguage,
});

/**
 * The answer with what has changed since its request, such as a plate that the driver has corrected.
 *
 * @param asked the items at the time of the request
 */
export function updateAnswer(
  answer: RegistrationAnswer,
  record: RegistrationRecord,
  asked: LooseItems,
): RegistrationAnswer {
  const now = readLooseItems(record);
  const newer = <Name extends keyof LooseItems>(name: Name): Pick<LooseItems, Name> | undefined =>
    (now[name] ?? '') === (asked[name] ?? '') ? undefined : ({ [name]: now[name] } as Pick<LooseItems, Name>);
  const { vehicle, comObj, driver } = answer;
  return {
    ...answer,
    vehicle: vehicle && Object.assign(vehicle, newer('vehicleRegNo')),
    comObj: comObj && Object.assign(comObj, newer('branch')),
    driver: driver && Object.assign(driver, newer('preferredLanguage')),
  };
}
