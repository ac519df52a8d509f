import { BusyItem, BusyItemType } from '../../core/busyItem';
import { ignoreError } from '../../core/ignoreError';
import { RegistrationType } from '../utils/appConstants';
import { applyEntry, type Entry, isAnythingRemoved } from './applyEntry';
import type { Registration } from './registration';
import { isAnyChanged, trimmed } from './registrationItems';

type Text = string | null;

export interface Controls {
  /** Whether the driver has to wait until the request has ended. */
  blocking?: boolean;
  /** Whether a request that fails is dropped instead of being sent again later. */
  discardOnFailure?: boolean;
}

/** Functions that change the registration. All of them call `change`. */
export const changeOperations = {
  /**
   * Registers the given items, and ends the registration of those that are empty or missing. For `force` see `Entry`.
   */
  setRegistration(
    deviceId: Text = null,
    tourNo: Text = null,
    vehicleNo: Text = null,
    vehicleRegNo: Text = null,
    driverNo: Text = null,
    addInfoDriverName: Text = null,
    addInfoDriverPhone: Text = null,
    coDriverNo: Text = null,
    branch: Text = null,
    subcontractor: Text = null,
    user: Text = null,
    hubId: Text = null,
    label: Text = null,
    blocking?: boolean,
    discardOnFailure?: boolean,
    force?: unknown,
  ): Promise<void> {
    // Callers often pass the registered plate along. With another number, it would be the plate of the wrong vehicle.
    const isPassedOn = trimmed(vehicleRegNo) === this.record.vehicle.vehicleRegNo;
    const vehicle = { vehicleNo, vehicleRegNo: isPassedOn ? undefined : vehicleRegNo };
    const driver = { driverNo, addInfoDriverName, addInfoDriverPhone, coDriverNo };
    const others = { deviceId, tourNo, branch, subcontractor, user, hubId, label };
    return this.change(
      { items: { ...vehicle, ...driver, ...others }, force },
      { blocking, discardOnFailure },
    );
  },

  /**
   * Ends the registration of the flagged items. Does nothing if `deviceId` is flagged: the device itself stays
   * registered.
   */
  async unregisterAll(
    deviceId?: boolean,
    tourNo?: boolean,
    driverNo?: boolean,
    addInfoDriverName?: boolean,
    addInfoDriverPhone?: boolean,
    coDriverNo?: boolean,
    vehicleNo?: boolean,
    vehicleRegNo?: boolean,
    branch?: boolean,
    subcontractor?: boolean,
    user?: boolean,
    hubId?: boolean,
    label?: boolean,
    blocking?: boolean,
    discardOnFailure?: boolean,
  ): Promise<void> {
    const drivers = { driverNo, addInfoDriverName, addInfoDriverPhone, coDriverNo };
    const others = { vehicleNo, vehicleRegNo, branch, subcontractor, user, hubId, label };
    const flagged = Object.entries({ deviceId, tourNo, ...drivers, ...others }).filter(([, flag]) => flag);
    const items: Entry['items'] = {};
    for (const [name] of flagged) items[name as keyof Entry['items']] = null;
    if (flagged.length) await this.change({ items }, { blocking, discardOnFailure });
  },

  /**
   * Applies an entry to the record at once. Resolves when the values are stored and the back-end's answer is applied.
   * Rejects if either fails.
   */
  async change(entry: Entry, { blocking, discardOnFailure = false }: Controls = {}): Promise<void> {
    const { record, unconfirmedChanges } = this;
    const deviceId = entry.items.deviceId === undefined ? record.deviceId : trimmed(entry.items.deviceId);
    if (!deviceId || this.app.type === 'SMART') return;
    // The store app determines the number of the device, so it cannot be changed here.
    if (record.deviceId && deviceId !== record.deviceId && this.store.isAvailable()) return;

    const formerVehicle = { ...record.vehicle };
    // A box registers its own vehicle, so the app stays connected with it.
    const isByBox = entry.vehicle?.registrationType === RegistrationType.DRAVIK;
    const former = isByBox ? undefined : formerVehicle;
    const applied = applyEntry(record, entry, this.derived, this.logonMode);
    this.resetDistanceFor(record.vehicle, formerVehicle);
    if (applied.changes.vehicleNo) this.isVehicleNew = !!record.vehicle.vehicleNo;
    if (record.user.userName && applied.changes.user) this.noteUserTime().catch(ignoreError);
    const busy = new BusyItem(blocking ? BusyItemType.SYNC : BusyItemType.BACKGROUND, true);
    const { deviceId: deviceStatus, branch: branchStatus } = applied.changes;
    const isSent = applied.isRegistered || isAnythingRemoved(applied.removed);
    if (isSent) unconfirmedChanges.begin(applied.removed);
    try {
      if (deviceStatus) this.webService.setDeviceId(record.deviceId);
      this.disconnectBox().catch(ignoreError);
      if (isSent) {
        const registrationId = await this.saveAsNew(former);
        await this.sendChange(registrationId, applied, entry, !discardOnFailure);
      } else if (applied.changes.vehicleRegNo) {
        // The plate is stored with the vehicle, which `updateSavedRegistration` does not change.
        await this.saveAsNew(former);
      } else if (isAnyChanged(applied.changes)) await this.repository.updateSavedRegistration(record);
    } finally {
      if (isSent) unconfirmedChanges.end();
      busy.remove();
      if (branchStatus && branchStatus !== 'unregistered')
        this.model.updateDepotGeoFencing().catch(ignoreError);
      if (isAnyChanged(applied.changes)) this._signalRegistrationChange(applied.changes);
    }
  },

  /** Applies the present items again, because settings or details have changed. */
  reapply(): Promise<void> {
    return this.change({ items: {}, isRepeated: true });
  },
} satisfies ThisType<Registration>;
