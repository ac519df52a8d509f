import { deepEquals } from '../../core/deepEquals';
import { isTruthy, keep } from '../../core/fields';
import { ignoreError } from '../../core/ignoreError';
import type { ComObject } from '../data/comObject';
import { type Driver, DriverLicenseCheck } from '../data/driver';
import type { RegistrationAddInfo } from '../data/registrationAddInfo';
import type { Subcontractor } from '../data/subcontractor';
import type { User } from '../data/user';
import { type Fleet, isFleetEqual } from '../data/vehicle';
import { RegistrationType } from '../utils/appConstants';
import type { RegistrationAnswer } from '../webservice/task/registrationAnswer';
import type { RegisterParameters } from '../webservice/task/wsqTaskRegisterToDevice';
import { nameSigner } from './driverName';
import { type ItemsAtRequest, updateAnswer } from './editableItems';
import type { Registration } from './registration';
import { applyAnsweredItem, type ChangeMap, isForOthers, readItem, trimmed } from './registrationItems';
import { getLogonRule } from './vehicleLogon';
import { isSameVehicle } from './vehicleNames';

/** Resolves when the new data are stored. Undefined if the answer has contained none. */
type Storing = Promise<unknown> | undefined;

/** The registration type of a vehicle, by the type of the box that is registered in it. */
const boxTypes: Record<string, RegistrationType | undefined> = {
  ZK3: RegistrationType.DRAVIK_GPS,
  ZK4: RegistrationType.DRAVIK_GPS,
  ZKP: RegistrationType.DRAVIK,
};

/** Returns undefined for a part with an end time, because the back-end has ended its registration. */
const unlessEnded = <T extends { toTime?: unknown }>(part?: T): T | undefined =>
  part?.toTime ? undefined : part;

/** Copies the members. Returns whether any of them was different before. */
function updateMembers<T extends object>(target: T, members: Partial<T>): boolean {
  const isOther = (Object.keys(members) as (keyof T)[]).some(
    (name) => !deepEquals(target[name], members[name]),
  );
  if (isOther) Object.assign(target, members);
  return isOther;
}

const areFleetsEqual = (a: Fleet[], b: Fleet[]): boolean =>
  a.length === b.length && a.every((fleet, index) => isFleetEqual(fleet, b[index]));

/** Stores in the driver's record when they have to show their licence next. Returns whether this has changed. */
export function applyLicenseCheck(driver: Driver, answered?: Partial<DriverLicenseCheck> | null): boolean {
  if (!answered) return false;
  const given = keep(isTruthy, { severity: answered.severity, appointment: answered.appointment });
  driver.driverLicenseCheck ??= new DriverLicenseCheck();
  return updateMembers(driver.driverLicenseCheck, given);
}

/**
 * Applies the back-end's answers to the registration, except for items that an expression of the settings would change.
 */
export const registrationAnswers = {
  /** Applies the answer to a request that waited in the queue. */
  async applyQueuedAnswer(
    answer: RegistrationAnswer,
    { dbId, asked, isByOffice }: RegisterParameters,
  ): Promise<void> {
    // If a change that was made on the device is still being sent, this answer does not include it, and would undo it.
    if (isByOffice && this.unconfirmedChanges.isAny()) return;
    if (isByOffice && this.openCheck.isDriverAtWork()) this.answerIgnoredEvent.dispatch();
    else await this._saveRegistrationResult(dbId, answer, undefined, asked);
  },

  /**
   * Applies and stores an answer, unless there is a newer registration.
   *
   * @param registrationId row id of the registration that was sent
   * @param changes the changes that were sent; missing if the request was only a question or waited in the queue
   * @param asked the items that the device had when it asked; missing if an earlier version of the app has stored the
   * request
   */
  async _saveRegistrationResult(
    registrationId: number,
    answered: RegistrationAnswer,
    changes?: ChangeMap,
    asked?: ItemsAtRequest,
  ): Promise<void> {
    if (this.isReplaced(registrationId)) return;
    const answer = asked ? updateAnswer(answered, this.record, asked) : answered;
    const { secondDeviceOnVehicleType: secondDevice, secondDeviceRegistration } = answer;
    const merged = { ...changes };
    const former = this.record.clone();
    const vehicle = unlessEnded(answer.vehicle);
    const stores = [
      this.saveComObjectData(unlessEnded(answer.comObj), merged),
      this.saveVehicleData(vehicle, secondDevice, merged, asked?.isVehicleNew),
      this.saveDriverData(unlessEnded(answer.driver), merged),
      this.saveCoDriverData(unlessEnded(answer.coDriver), merged),
      this.saveSubcontractorData(unlessEnded(answer.subcontractor), merged),
      this.saveUserData(unlessEnded(answer.user), merged),
      this.saveRegistrationAddInfo(answer.registrationAddInfo, merged),
    ];
    // If the answer contains another driver or vehicle, an open check begins again, unless the driver is working on it.
    // Its entries stay with the former vehicle. After a change that was made on the device (`changes`), the check goes
    // on, because the driver knows of the change.
    if (!changes && isForOthers(former, this.record) && !this.openCheck.isDriverAtWork())
      this.openCheck.restart();
    await Promise.all(stores);
    let isChanged = stores.some(Boolean);
    if (changes || isChanged) this._signalRegistrationChange(merged);
    this.model.getNextDueDateForDriverLicenseCheck();

    if (vehicle) {
      this.model.updateVehicleGeoFencing().catch(ignoreError);
      if (boxTypes[secondDevice ?? ''] === RegistrationType.DRAVIK_GPS && secondDeviceRegistration) {
        const synchronizing = this.synchronizeSecondDeviceRegistration(secondDeviceRegistration);
        isChanged ||= !!synchronizing;
        await synchronizing;
      }
    }
    if (isChanged) await this.reapply();
  },

  /**
   * @param isNew whether the device has asked for this vehicle for the first time: another number in the answer is then
   * the back-end's name of the same vehicle
   */
  saveVehicleData(
    answered: RegistrationAnswer['vehicle'],
    secondDevice: string | undefined,
    changes: ChangeMap,
    isNew = false,
  ): Storing {
    if (!answered) return undefined;
    const { record } = this;
    const { vehicle } = record;
    const former = { ...vehicle };
    const vehicleNo = trimmed(answered.vehicleNo);
    const vehicleRegNo = trimmed(answered.vehicleRegNo);
    const { vehicleNo: source } = getLogonRule(this.logonMode, vehicle.registrationType);
    if (vehicleNo && source === 'derived' && this.isOverridden('vehicleNo', vehicleNo)) return undefined;
    const isNumberNew = !!vehicleNo && applyAnsweredItem(record, 'vehicleNo', vehicleNo, changes);
    const isOther = isNumberNew && !isNew && !isSameVehicle(former, answered);
    // The new number has cleared the other details of the vehicle. If it is still the same vehicle, they are restored.
    if (!isOther) Object.assign(vehicle, former, { vehicleNo: vehicle.vehicleNo });
    this.isVehicleNew = false;

    const { vehicleIdentNo, vehicleExternalNo, vehicleType: vehicleSubType } = answered;
    const fleets =
      answered.fleets && areFleetsEqual(answered.fleets, vehicle.fleets) ? undefined : answered.fleets;
    const isTrailer = vehicleSubType?.toLowerCase() === 'trailer';
    const vehicleType = vehicleSubType && (isTrailer ? 'trailer' : 'truck');
    const registrationType = boxTypes[secondDevice ?? ''];
    const isChanged = [
      // An empty plate is only ignored for the same vehicle. Otherwise, another vehicle would keep the plate of the
      // former one.
      (isOther || !!vehicleRegNo) && applyAnsweredItem(record, 'vehicleRegNo', vehicleRegNo, changes),
      updateMembers(vehicle, {
        ...keep(isTruthy, { vehicleIdentNo, fleets, vehicleSubType, vehicleType, registrationType }),
        vehicleExternalNo,
      }),
    ].some(Boolean);
    this.resetDistanceFor(vehicle, isOther ? undefined : former);
    if (isNumberNew) return this.saveAsNew(isOther ? former : undefined);
    return isChanged ? this.storeVehicle(vehicle, 'truck') : undefined;
  },

  saveDriverData(answered: Driver | undefined, changes: ChangeMap): Storing {
    return answered && this.applyDriver('driver', answered, changes);
  },

  saveCoDriverData(answered: Driver | undefined, changes: ChangeMap): Storing {
    return answered && this.applyDriver('coDriver', answered, changes);
  },

  applyDriver(role: 'driver' | 'coDriver', answered: Driver, changes: ChangeMap): Storing {
    const { record, repository } = this;
    const driverNo = trimmed(answered.driverNo);
    const isOther = !!driverNo && applyAnsweredItem(record, `${role}No`, driverNo, changes);
    const driver = record[role];
    const { driverName1, driverName2, driverName3, driverType } = answered;
    const { driverCardNo, preferredLanguage, driverLicenseCheck } = answered;
    const ofDriver = role === 'driver' ? { driverCardNo, preferredLanguage } : {};
    const isChanged = [
      updateMembers(driver, {
        driverName1,
        driverName2,
        driverName3,
        ...keep(isTruthy, { driverType, ...ofDriver }),
      }),
      nameSigner(driver),
      role === 'driver' && applyLicenseCheck(driver, driverLicenseCheck),
    ].some(Boolean);
    if (isOther) return this.saveAsNew().then(() => repository.updateMdDriverData(driver));
    return isChanged ? repository.updateMdDriverData(driver) : undefined;
  },

  saveSubcontractorData(answered: Subcontractor | undefined, changes: ChangeMap): Storing {
    const subcontractorNo = trimmed(answered?.subcontractorNo);
    if (!answered || this.isOverridden('subcontractor', subcontractorNo)) return undefined;
    const { name, address, phone, email, web, postcode, city } = answered;
    const isOther = applyAnsweredItem(this.record, 'subcontractor', subcontractorNo, changes);
    const { subcontractor } = this.record;
    const isChanged = updateMembers(subcontractor, { name, address, phone, email, web, postcode, city });
    return this.storeIf(isOther || isChanged);
  },

  saveUserData(answered: User | undefined, changes: ChangeMap): Storing {
    const userName = trimmed(answered?.userName);
    if (!answered || this.isOverridden('user', userName)) return undefined;
    const isOther = applyAnsweredItem(this.record, 'user', userName, changes);
    if (isOther && userName) this.noteUserTime().catch(ignoreError);
    return this.storeIf(isOther);
  },

  saveRegistrationAddInfo(answered: RegistrationAddInfo | undefined, changes: ChangeMap): Storing {
    if (!answered?.driver) return undefined;
    const { name, phone } = answered.driver;
    const isOtherName = applyAnsweredItem(this.record, 'addInfoDriverName', trimmed(name), changes);
    const isOtherPhone = applyAnsweredItem(this.record, 'addInfoDriverPhone', trimmed(phone), changes);
    return this.storeIf(isOtherName || isOtherPhone);
  },

  /** Applies only the branch of the addressee, and only if the settings ask for it. */
  saveComObjectData(answered: ComObject | undefined, changes: ChangeMap): Storing {
    const isWanted = this.mdSettings.getSettings('core.registration.synchronizeBranchFromServer');
    const branch = trimmed(answered?.branch);
    if (!answered || !isWanted || this.isOverridden('branch', branch)) return undefined;
    return this.storeIf(applyAnsweredItem(this.record, 'branch', branch, changes));
  },

  /** Whether an expression of the settings would change the value of an answer, so that this value is not applied. */
  isOverridden(name: 'vehicleNo' | 'subcontractor' | 'user' | 'branch', value: string): boolean {
    const isOther = value !== readItem(this.record, name);
    return isOther && trimmed(this.derived.derive(name, value)) !== value;
  },

  storeIf(isChanged: boolean): Storing {
    return isChanged ? this.repository.updateSavedRegistration(this.record) : undefined;
  },
} satisfies ThisType<Registration>;
