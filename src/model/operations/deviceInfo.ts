import { ignoreError } from '../../core/ignoreError';
import { whileBusy } from '../../core/whileBusy';
import type { Model } from '../model';
import { OnlineTaskCategory } from '../sending/onlineTaskCategory';
import { SetDeviceReassignmentStatusTask } from '../webservice/task/wsqTaskSetDeviceReassignmentStatus';

/** What the device tells of itself, and the group that its configuration comes from. */
export const deviceInfo = {
  /** Sent again until the back-end has it. */
  async requestSetDeviceInfo(): Promise<void> {
    const { device, transponder } = this;
    if (this.app.type === 'LIVECONFIG' || !this.registration.getDeviceId()) return;
    const info = {
      appVersion: this.app.version,
      appIsStandalone: !this.mdm.isInstalled(),
      addAppInfos: device.getAdditionalAppInformations(),
      uniqueDeviceId: device.getUniqueDeviceId(),
      alternativeUniqueDeviceId: device.getAlternativeUniqueDeviceId(),
      deviceDescription: device.getDeviceDescription(),
      deviceSerialNumber: device.getSerialNumber(),
      osInformations: device.getOsInformations(),
      btInformations: this.bluetooth.getBluetoothInformations(),
      navigationSwInformations: await this._getNavigationInformations(),
      transponderInformations: {
        Supported: '',
        DeviceName: transponder.getInfo().deviceName,
        VendorID: transponder.getInfo().vendorId,
        ProductID: transponder.getInfo().productId,
        ManufacturerName: transponder.getInfo().manufacturerName,
        ProductString: transponder.getInfo().productName,
        SerialNumber: transponder.getInfo().serialNumber,
      },
      navigationDeviceId: this._navigationDeviceId,
    };
    try {
      await whileBusy(false, () => this.webService.setQoreDeviceInfo(info));
    } catch (error) {
      await this.onlineTasks.set(OnlineTaskCategory.CATEGORY_DEVICEINFO, true, info);
      throw error;
    }
  },

  _sendDeviceInfo(): void {
    this.requestSetDeviceInfo().catch(ignoreError);
  },

  _onBackendUrlChanged(url: string): void {
    if (this._lastBackendUrls.includes(url)) return;
    this._lastBackendUrls.push(url);
    this._sendDeviceInfo();
  },

  getBackendUrl(): string {
    return this.webService.getBackendUrl();
  },

  async _getNavigationInformations(): Promise<{ PackageName: string; PackageVersion: string }> {
    const info = await this.navigation.getPackageInfo();
    return { PackageName: info?.packageName ?? '', PackageVersion: info?.versionName ?? '' };
  },

  saveNavigationLicence(licence?: string | null): void {
    const id = licence ?? '';
    if (id === this._navigationDeviceId) return;
    this._navigationDeviceId = id;
    this.savePersistantData('navigationDeviceId', id).catch(ignoreError);
    this._sendDeviceInfo();
  },

  /** Null when the back-end has no groups. */
  async getQoreDeviceConfigGroups(): Promise<{ group: string; groupNames: string[] } | null> {
    const { DeviceGroups, CurrentDeviceGroup } = await whileBusy(false, () =>
      this.webService.getQoreDeviceConfigGroups(),
    );
    if (!DeviceGroups?.length) return null;
    const groupNames = DeviceGroups.map(({ Name }) => Name ?? '').filter(Boolean);
    return { group: CurrentDeviceGroup?.Name ?? '', groupNames };
  },

  setQoreDeviceConfigGroup(name: string): Promise<void> {
    return whileBusy(false, () => this.webService.setQoreDeviceConfigGroup(name));
  },

  /** Tells how far the device has come in moving to another group, fleet, vehicle or addressee. */
  setDeviceReassignmentStatus(
    ...status: Parameters<typeof SetDeviceReassignmentStatusTask.create>
  ): Promise<void> {
    return this.webserviceQueue.enqueue(SetDeviceReassignmentStatusTask.create(...status));
  },
} satisfies ThisType<Model>;
