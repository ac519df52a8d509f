import { moment } from '../../core/date';
import { ignoreError } from '../../core/ignoreError';
import type { GeoPosition } from '../data/geoPosition';
import { RegistrationType } from '../utils/appConstants';
import type { DeviceItems } from '../webservice/requests/deviceRegistration';
import { RegisterToDeviceTask } from '../webservice/task/wsqTaskRegisterToDevice';
import { UnRegisterToDeviceTask } from '../webservice/task/wsqTaskUnRegisterToDevice';
import { type AppliedEntry, type Entry, isAnythingRemoved } from './applyEntry';
import { readEditableItems } from './editableItems';
import type { Registration } from './registration';

/** The requests that send the registration to the back-end, or ask for it. */
export const registrationRequests = {
  /**
   * Sends a change to the back-end.
   *
   * @param isKept whether requests that fail are sent again later
   */
  async sendChange(
    registrationId: number,
    applied: AppliedEntry,
    entry: Entry,
    isKept: boolean,
  ): Promise<void> {
    // The removal is sent first. Its outcome is checked at the end.
    const unregistering = isAnythingRemoved(applied.removed)
      ? this.queue.enqueue(this.createUnregisterTask(applied.removed), true, isKept)
      : undefined;
    unregistering?.catch(ignoreError);
    if (applied.isRegistered) await this.register(registrationId, applied, entry, isKept);
    // A removal that failed may be stored. It was then sent again before the registration, so its first outcome does
    // not matter.
    if (!applied.isRegistered || !isKept) await unregistering;
  },

  /**
   * Sends the registration again, because the back-end may have missed a change. `applyQueuedAnswer` applies the
   * answer, as for all requests from the queue.
   */
  async resendRegistration(removed: AppliedEntry['removed']): Promise<void> {
    if (!this.getDeviceId()) return;
    // Answers to earlier requests would restore items whose registration has ended. With a new id, these answers are
    // ignored.
    const registrationId = await this.saveAsNew();
    const registering = this.createRegisterTask(registrationId, true);
    const isRemoval = isAnythingRemoved(removed);
    await this.queue.enqueue(isRemoval ? [this.createUnregisterTask(removed), registering] : registering);
  },

  /**
   * Makes sure that the back-end receives a change, although nobody waits for its requests and they are not stored for
   * later. If they fail, the present registration is sent as soon as the back-end can be reached, even after a restart.
   */
  async resendIfFailed(work: Promise<void>): Promise<void> {
    const { unconfirmedChanges } = this;
    unconfirmedChanges.begin({});
    try {
      await work;
    } catch (error) {
      await unconfirmedChanges.end(true);
      throw error;
    }
    await unconfirmedChanges.end();
  },

  async register(
    registrationId: number,
    applied: AppliedEntry,
    entry: Entry,
    isKept: boolean,
  ): Promise<void> {
    const { vehicleRegNo } = applied.changes;
    const isPlateNew = vehicleRegNo === 'registered' || vehicleRegNo === 'changed';
    const hasPlate = isPlateNew || entry.force === 'vehicleRegNo';
    const task = this.createRegisterTask(registrationId, hasPlate, this.geoModule.currentPosition());
    const answer = await this.queue.enqueue(task, true, isKept);
    if (this.isReplaced(registrationId)) return;
    const { changes } = applied;
    // The next call notifies listeners of these changes, together with those of the answer. Without this line, `change`
    // would notify them a second time.
    applied.changes = {};
    await this._saveRegistrationResult(registrationId, answer, changes, task.parameters.asked);
  },

  /** Sends the registration to the back-end again, and applies the answer. */
  async verifyRegistration(): Promise<void> {
    await this.sendAndApply(this.createRegisterTask(this.record.dbId, false));
  },

  /**
   * Sends the registration again because the office has asked for it: as soon as the back-end can be reached, even
   * after a restart. Resolves when the request is stored.
   */
  async verifyLater(): Promise<void> {
    if (!this.getDeviceId() || this.app.type === 'SMART') return;
    await this.waitUntilSaved();
    const task = this.createRegisterTask(this.record.dbId, false);
    task.parameters.isByOffice = true;
    await this.queue.enqueue(task);
  },

  /** Asks the back-end what is registered for this device, and applies the answer. */
  async requestCurrentRegistration(): Promise<void> {
    const task = RegisterToDeviceTask.register(this.record.dbId, moment(), this.identifyDevice());
    task.parameters.asked = readEditableItems(this.record);
    await this.sendAndApply(task);
  },

  async sendAndApply(task: RegisterToDeviceTask): Promise<void> {
    if (!this.getDeviceId() || this.app.type === 'SMART') return;
    const { dbId, asked } = task.parameters;
    // If a newer registration is being stored, the back-end only gets it after this request, so the answer is ignored.
    const isEarly = this.isReplaced(dbId);
    const answer = await this.queue.enqueue(task, true);
    if (!isEarly) await this._saveRegistrationResult(dbId, answer, undefined, asked);
  },

  createRegisterTask(
    registrationId: number,
    hasPlate: boolean,
    position?: GeoPosition | null,
  ): RegisterToDeviceTask {
    const { vehicle, driver, coDriver, registrationAddInfo, subcontractor, user, comObj } = this.record;
    // Only a vehicle that the box has registered keeps its name. A request without the name makes the back-end forget
    // it.
    const isFromBox = vehicle.vehicleNo && vehicle.registrationType === RegistrationType.DRAVIK;
    if (!isFromBox) vehicle.vehicleSymbolicName = '';
    const task = RegisterToDeviceTask.register(registrationId, moment(), {
      ...this.identifyDevice(),
      vehicleNo: vehicle.vehicleNo,
      vehicleRegNo: hasPlate ? vehicle.vehicleRegNo : null,
      vehicleSymbolicName: vehicle.vehicleSymbolicName,
      driverNo: driver.driverNo,
      driverName: registrationAddInfo.driver.name,
      driverPhone: registrationAddInfo.driver.phone,
      coDriverNo: coDriver.driverNo,
      subcontractorNo: subcontractor.subcontractorNo,
      userName: user.userName,
      comObj,
      position,
    });
    task.parameters.asked = { ...readEditableItems(this.record), isVehicleNew: this.isVehicleNew };
    return task;
  },

  createUnregisterTask(removed: AppliedEntry['removed']): UnRegisterToDeviceTask {
    return UnRegisterToDeviceTask.unregister(moment(), {
      ...this.identifyDevice(),
      vehicleNo: removed.vehicleNo,
      vehicleRegNo: removed.vehicleRegNo,
      driverNo: removed.driverNo,
      coDriverNo: removed.coDriverNo,
      subcontractorNo: removed.subcontractor,
      userName: removed.user,
      comObj: removed.comObj,
      position: this.geoModule.currentPosition(),
    });
  },

  identifyDevice(): Pick<DeviceItems, 'uniqueDeviceId' | 'deviceNo'> {
    return { uniqueDeviceId: this.device.getUniqueDeviceId(), deviceNo: this.record.deviceId };
  },
} satisfies ThisType<Registration>;
