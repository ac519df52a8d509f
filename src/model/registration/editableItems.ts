import type { Registration as RegistrationRecord } from '../data/registrationRecord';
import type { RegistrationAnswer } from '../webservice/task/registrationAnswer';

/** Items that can change without a new registration. */
export interface EditableItems {
  vehicleRegNo?: string;
  branch?: string;
  preferredLanguage?: string;
}

/** The items that the device had when it asked the back-end. */
export interface ItemsAtRequest extends EditableItems {
  /**
   * Whether the device has asked for this vehicle for the first time. Another number in the answer is then the
   * back-end's name of the same vehicle.
   */
  isVehicleNew?: boolean;
}

export const readEditableItems = ({ vehicle, branch, driver }: RegistrationRecord): EditableItems => ({
  vehicleRegNo: vehicle.vehicleRegNo,
  branch,
  preferredLanguage: driver.preferredLanguage,
});

/**
 * Returns the answer, but with the device's own values for everything that has changed there since the request, such as
 * a corrected plate.
 *
 * @param asked the items at the time of the request
 */
export function updateAnswer(
  answer: RegistrationAnswer,
  record: RegistrationRecord,
  asked: EditableItems,
): RegistrationAnswer {
  const now = readEditableItems(record);
  const newer = <Name extends keyof EditableItems>(name: Name): Pick<EditableItems, Name> | undefined =>
    (now[name] ?? '') === (asked[name] ?? '')
      ? undefined
      : ({ [name]: now[name] } as Pick<EditableItems, Name>);
  const { vehicle, comObj, driver } = answer;
  return {
    ...answer,
    vehicle: vehicle && Object.assign(vehicle, newer('vehicleRegNo')),
    comObj: comObj && Object.assign(comObj, newer('branch')),
    driver: driver && Object.assign(driver, newer('preferredLanguage')),
  };
}
