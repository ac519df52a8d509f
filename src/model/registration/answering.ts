import { deepEquals } from '../../core/deepEquals';
import { isSet, keep } from '../../core/fields';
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
import { type ChangeMap, isForOthers, readItem, takeAnswered, trimmed } from './items';
import { type Asked, updateAnswer } from './looseItems';
import type { Registration } from './registration';
import { getLogonRule } from './vehicleLogon';
import { isSameVehicle } from './vehicleNames';

/** Runs while something new is stored; missing when the answer has brought nothing new. */
type Storing = Promise<unknown> | undefined;

/** What registers a vehicle in which another device is registered, by the type of that device. */
const boxTypes: Record<string, RegistrationType | undefined> = {
  ZK3: RegistrationType.DRAVIK_GPS,
  ZK4: RegistrationType.DRAVIK_GPS,
  ZKP: RegistrationType.DRAVIK,
};

/** The back-end has ended the registration of what has an end. */
const lasting = <T extends { toTime?: unknown }>(part?: T): T | undefined =>
  part?.toTime ? undefined : part;

/** Gives whether a member was another one before. */
function takeMembers<T extends object>(target: T, members: Partial<T>): boolean {
  const isOther = (Object.keys(members) as (keyof T)[]).some(
    (name) => !deepEquals(target[name], members[name]),
  );
  if (isOther) Object.assign(target, members);
  return isOther;
}

const areFleetsEqual = (a: Fleet[], b: Fleet[]): boolean =>
  a.length === b.length && a.every((fleet, index) => isFleetEqual(fleet, b[index]));

/** When the driving licence has to be shown next. */
export function takeLicenseCheck(driver: Driver, answered?: Partial<DriverLicenseCheck> | null): boolean {
  if (!answered) return false;
  const given = keep(isSet, { severity: answered.severity, appointment: answered.appointment });
  driver.driverLicenseCheck ??= new DriverLicenseCheck();
  return takeMembers(driver.driverLicenseCheck, given);
}

/** Takes over what the back-end answers. What an expression of the settings would change is left alone. */
export const answering = {
  /** Of a call that waited in the queue. */
  async takeLateAnswer(
    answer: RegistrationAnswer,
    { dbId, asked, isByOffice }: RegisterParameters,
  ): Promise<void> {
    // The back-end is just being told what has ended, and would bring it back.
    if (isByOffice && this.openCalls.isAny()) return;
    if (isByOffice && this.openCheck.isDriverAtWork()) this.renewalMissedEvent.dispatch();
    else await this._saveRegistrationResult(dbId, answer, undefined, asked);
  },

  /**
   * @param registrationId the stored registration that the back-end was told of
   * @param changes of the call that is answered; missing for one that waited in the queue
   * @param asked what the request knew; missing for one that an earlier version has stored
   */
  async _saveRegistrationResult(
    registrationId: number,
    answered: RegistrationAnswer,
    changes?: ChangeMap,
    asked?: Asked,
  ): Promise<void> {
    if (this.isReplaced(registrationId)) return;
    const answer = asked ? updateAnswer(answered, this.record, asked) : answered;
    const { secondDeviceOnVehicleType: secondDevice, secondDeviceRegistration } = answer;
    const merged = { ...changes };
    const former = this.record.clone();
    const vehicle = lasting(answer.vehicle);
    const stores = [
      this.saveComObjectData(lasting(answer.comObj), merged),
      this.saveVehicleData(vehicle, secondDevice, merged, asked?.isVehicleNew),
      this.saveDriverData(lasting(answer.driver), merged),
      this.saveCoDriverData(lasting(answer.coDriver), merged),
      this.saveSubcontractorData(lasting(answer.subcontractor), merged),
      this.saveUserData(lasting(answer.user), merged),
      this.saveRegistrationAddInfo(answer.registrationAddInfo, merged),
    ];
    // Of a change that he has just made the driver knows. What was found on the former vehicle stays with it.
    if (!changes && isForOthers(former, this.record) && !this.openCheck.isDriverAtWork())
      this.openCheck.beginAnew();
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

  /** @param isNew the device has entered the vehicle, and asked for it */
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
    if (vehicleNo && source === 'derived' && this.isRefused('vehicleNo', vehicleNo)) return undefined;
    const isNumberNew = !!vehicleNo && takeAnswered(record, 'vehicleNo', vehicleNo, changes);
    const isOther = isNumberNew && !isNew && !isSameVehicle(former, answered);
    // Another number has made the record forget them.
    if (!isOther) Object.assign(vehicle, former, { vehicleNo: vehicle.vehicleNo });
    this.isVehicleNew = false;

    const { vehicleIdentNo, vehicleExternalNo, vehicleType: vehicleSubType } = answered;
    const fleets =
      answered.fleets && areFleetsEqual(answered.fleets, vehicle.fleets) ? undefined : answered.fleets;
    const isTrailer = vehicleSubType?.toLowerCase() === 'trailer';
    const vehicleType = vehicleSubType && (isTrailer ? 'trailer' : 'truck');
    const registrationType = boxTypes[secondDevice ?? ''];
    const isChanged = [
      // Without a plate of its own another vehicle would keep that of the former one.
      (isOther || !!vehicleRegNo) && takeAnswered(record, 'vehicleRegNo', vehicleRegNo, changes),
      takeMembers(vehicle, {
        ...keep(isSet, { vehicleIdentNo, fleets, vehicleSubType, vehicleType, registrationType }),
        vehicleExternalNo,
      }),
    ].some(Boolean);
    this.countFor(vehicle, isOther ? undefined : former);
    if (isNumberNew) return this.saveAsNew(isOther ? former : undefined);
    return isChanged ? this.storeVehicle(vehicle, 'truck') : undefined;
  },

  saveDriverData(answered: Driver | undefined, changes: ChangeMap): Storing {
    return answered && this.takeDriver('driver', answered, changes);
  },

  saveCoDriverData(answered: Driver | undefined, changes: ChangeMap): Storing {
    return answered && this.takeDriver('coDriver', answered, changes);
  },

  takeDriver(role: 'driver' | 'coDriver', answered: Driver, changes: ChangeMap): Storing {
    const { record, repository } = this;
    const driverNo = trimmed(answered.driverNo);
    const isOther = !!driverNo && takeAnswered(record, `${role}No`, driverNo, changes);
    const driver = record[role];
    const { driverName1, driverName2, driverName3, driverType } = answered;
    const { driverCardNo, preferredLanguage, driverLicenseCheck } = answered;
    const ofDriver = role === 'driver' ? { driverCardNo, preferredLanguage } : {};
    const isChanged = [
      takeMembers(driver, {
        driverName1,
        driverName2,
        driverName3,
        ...keep(isSet, { driverType, ...ofDriver }),
      }),
      nameSigner(driver),
      role === 'driver' && takeLicenseCheck(driver, driverLicenseCheck),
    ].some(Boolean);
    if (isOther) return this.saveAsNew().then(() => repository.updateMdDriverData(driver));
    return isChanged ? repository.updateMdDriverData(driver) : undefined;
  },

  saveSubcontractorData(answered: Subcontractor | undefined, changes: ChangeMap): Storing {
    const subcontractorNo = trimmed(answered?.subcontractorNo);
    if (!answered || this.isRefused('subcontractor', subcontractorNo)) return undefined;
    const { name, address, phone, email, web, postcode, city } = answered;
    const isOther = takeAnswered(this.record, 'subcontractor', subcontractorNo, changes);
    const { subcontractor } = this.record;
    const isChanged = takeMembers(subcontractor, { name, address, phone, email, web, postcode, city });
    return this.storeIf(isOther || isChanged);
  },

  saveUserData(answered: User | undefined, changes: ChangeMap): Storing {
    const userName = trimmed(answered?.userName);
    if (!answered || this.isRefused('user', userName)) return undefined;
    const isOther = takeAnswered(this.record, 'user', userName, changes);
    if (isOther && userName) this.noteUserTime().catch(ignoreError);
    return this.storeIf(isOther);
  },

  saveRegistrationAddInfo(answered: RegistrationAddInfo | undefined, changes: ChangeMap): Storing {
    if (!answered?.driver) return undefined;
    const { name, phone } = answered.driver;
    const isOtherName = takeAnswered(this.record, 'addInfoDriverName', trimmed(name), changes);
    const isOtherPhone = takeAnswered(this.record, 'addInfoDriverPhone', trimmed(phone), changes);
    return this.storeIf(isOtherName || isOtherPhone);
  },

  /** Of the addressee only the branch is taken over, and only where the settings ask for it. */
  saveComObjectData(answered: ComObject | undefined, changes: ChangeMap): Storing {
    const isWanted = this.mdSettings.getSettings('core.registration.synchronizeBranchFromServer');
    const branch = trimmed(answered?.branch);
    if (!answered || !isWanted || this.isRefused('branch', branch)) return undefined;
    return this.storeIf(takeAnswered(this.record, 'branch', branch, changes));
  },

  /** An expression of the settings would register another value than the back-end answers. */
  isRefused(name: 'vehicleNo' | 'subcontractor' | 'user' | 'branch', value: string): boolean {
    const isOther = value !== readItem(this.record, name);
    return isOther && trimmed(this.derived.derive(name, value)) !== value;
  },

  storeIf(isChanged: boolean): Storing {
    return isChanged ? this.repository.updateSavedRegistration(this.record) : undefined;
  },
} satisfies ThisType<Registration>;
