import { moment } from '../../core/date';
import { ignoreError } from '../../core/ignoreError';
import type { GeoPosition } from '../data/geoPosition';
import { RegistrationType } from '../utils/appConstants';
import { RegisterToDeviceTask } from '../webservice/task/wsqTaskRegisterToDevice';
import { UnRegisterToDeviceTask } from '../webservice/task/wsqTaskUnRegisterToDevice';
import { readLooseItems } from './looseItems';
import type { Registration } from './registration';
import { type Entry, isAnythingRemoved, type TakenOver } from './takeOver';

/** What the back-end learns of the registration, and what it is asked about it. */
export const telling = {
  /** @param isKept calls that fail are sent again later */
  async tell(registrationId: number, taken: TakenOver, entry: Entry, isKept: boolean): Promise<void> {
    // The removal goes first. What became of it is looked at in the end.
    const unregistering = isAnythingRemoved(taken.removed)
      ? this.queue.enqueue(this.createUnregisterTask(taken.removed), true, isKept)
      : undefined;
    unregistering?.catch(ignoreError);
    if (taken.isRegistered) await this.register(registrationId, taken, entry, isKept);
    // One that is kept has gone out before the register call, at the latest.
    if (!taken.isRegistered || !isKept) await unregistering;
  },

  /** What the back-end has not heard. The answer comes as for all that waits in the queue. */
  async tellAgain(removed: TakenOver['removed']): Promise<void> {
    if (!this.getDeviceId()) return;
    // What was asked before the back-end hears of it would bring back what has ended.
    const registrationId = await this.saveAsNew();
    const registering = this.createRegisterTask(registrationId, true);
    const isRemoval = isAnythingRemoved(removed);
    await this.queue.enqueue(isRemoval ? [this.createUnregisterTask(removed), registering] : registering);
  },

  /**
   * For what is told online only, and what nobody waits for. It is not sent again when it fails. But the device has it:
   * what is registered by then, the back-end learns as soon as it can be reached, also after a restart.
   */
  async tellInTheEnd(work: Promise<void>): Promise<void> {
    const { openCalls } = this;
    openCalls.begin({});
    try {
      await work;
    } catch (error) {
      await openCalls.end(true);
      throw error;
    }
    await openCalls.end();
  },

  async register(registrationId: number, taken: TakenOver, entry: Entry, isKept: boolean): Promise<void> {
    const { vehicleRegNo } = taken.changes;
    const isPlateNew = vehicleRegNo === 'registered' || vehicleRegNo === 'changed';
    const hasPlate = isPlateNew || entry.force === 'vehicleRegNo';
    const task = this.createRegisterTask(registrationId, hasPlate, this.geoModule.currentPosition());
    const answer = await this.queue.enqueue(task, true, isKept);
    if (this.isReplaced(registrationId)) return;
    const { changes } = taken;
    // They are signalled with those that the answer brings.
    taken.changes = {};
    await this._saveRegistrationResult(registrationId, answer, changes, task.parameters.asked);
  },

  /** Tells the back-end once more what is registered, and takes over what it knows of that. */
  async verifyRegistration(): Promise<void> {
    await this.ask(this.createRegisterTask(this.record.dbId, false));
  },

  /** The same for the office, as soon as the back-end can be reached, also after a restart. Completes when that is stored. */
  async verifyLater(): Promise<void> {
    if (!this.getDeviceId() || this.app.type === 'SMART') return;
    await this.untilSaved();
    const task = this.createRegisterTask(this.record.dbId, false);
    task.parameters.isByOffice = true;
    await this.queue.enqueue(task);
  },

  /** Takes over what the back-end has registered for this device. */
  async requestCurrentRegistration(): Promise<void> {
    const { dbId, deviceId } = this.record;
    const task = RegisterToDeviceTask.create(dbId, moment(), this.device.getUniqueDeviceId(), deviceId);
    task.parameters.asked = readLooseItems(this.record);
    await this.ask(task);
  },

  async ask(task: RegisterToDeviceTask): Promise<void> {
    if (!this.getDeviceId() || this.app.type === 'SMART') return;
    const { dbId, asked } = task.parameters;
    // The back-end hears of what is being stored only after this.
    const isEarly = this.isReplaced(dbId);
    const answer = await this.queue.enqueue(task, true);
    if (!isEarly) await this._saveRegistrationResult(dbId, answer, undefined, asked);
  },

  createRegisterTask(
    registrationId: number,
    hasPlate: boolean,
    position?: GeoPosition | null,
  ): RegisterToDeviceTask {
    const { deviceId, vehicle, driver, coDriver, registrationAddInfo, ...others } = this.record;
    // A call without the name that the box gave the vehicle makes the back-end forget it.
    const isFromBox = vehicle.vehicleNo && vehicle.registrationType === RegistrationType.DRAVIK;
    if (!isFromBox) vehicle.vehicleSymbolicName = '';
    const task = RegisterToDeviceTask.create(
      registrationId,
      moment(),
      this.device.getUniqueDeviceId(),
      deviceId,
      vehicle.vehicleNo,
      hasPlate ? vehicle.vehicleRegNo : null,
      driver.driverNo,
      registrationAddInfo.driver.name,
      registrationAddInfo.driver.phone,
      coDriver.driverNo,
      others.subcontractor.subcontractorNo,
      others.user.userName,
      others.comObj,
      vehicle.vehicleSymbolicName,
      position,
    );
    task.parameters.asked = { ...readLooseItems(this.record), isVehicleNew: this.isVehicleNew };
    return task;
  },

  createUnregisterTask(removed: TakenOver['removed']): UnRegisterToDeviceTask {
    return UnRegisterToDeviceTask.create(
      moment(),
      this.device.getUniqueDeviceId(),
      this.getDeviceId(),
      removed.vehicleNo,
      removed.vehicleRegNo,
      removed.driverNo,
      removed.addInfoDriverName,
      removed.addInfoDriverPhone,
      removed.coDriverNo,
      removed.subcontractor,
      removed.user,
      removed.comObj,
      this.geoModule.currentPosition(),
    );
  },
} satisfies ThisType<Registration>;
