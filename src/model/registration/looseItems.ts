import type { Registration as RegistrationRecord } from '../data/registration';
import type { RegistrationAnswer } from '../webservice/task/registrationAnswer';

/** Items that can change without a new registration. */
export interface LooseItems {
  vehicleRegNo?: string;
  branch?: string;
  preferredLanguage?: string;
}

/** The items that the device had when it asked the back-end. */
export interface Asked extends LooseItems {
  /**
   * Whether the device has asked for this vehicle for the first time. Another number in the answer is then the
   * back-end's name of the same vehicle.
   */
  isVehicleNew?: boolean;
}

export const readLooseItems = ({ vehicle, branch, driver }: RegistrationRecord): LooseItems => ({
  vehicleRegNo: vehicle.vehicleRegNo,
  branch,
  preferredLanguage: driver.preferredLanguage,
});

/**
 * Returns the answer with everything that has changed on the device since the request, such as a corrected plate.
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
