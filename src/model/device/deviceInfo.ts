/*
 * Tells the back-end what the device is and how it is used, and passes on questions about its
 * configuration group. The data about the device are sent again when a new back-end address or
 * another navigation licence appears; both go through sendDeviceInfo, which ignores errors because
 * a failed upload has by then been noted in OnlineTasks. Statistics take a path of their own, in
 * which OnlineTasks runs uploadStatistics. The navigation licence is shared state: it is read from
 * StoredTexts by subscription and held in a field for comparing and sending.
 */
import { AppInfo } from '../../core/appInfo';
import { moment } from '../../core/date';
import { Container, Inject, Service } from '../../core/dependencyInjection';
import { ignoreError } from '../../core/ignoreError';
import { whileBusy } from '../../core/whileBusy';
import { Bluetooth } from '../../device/bluetooth';
import { Device } from '../../device/device';
import type { LogValue } from '../../device/logRecord';
import { Mdm } from '../../device/mdm';
import { Navigation } from '../../device/navigation';
import { Reporting, ReportingLevel } from '../../device/reporting';
import { Transponder } from '../../device/transponder';
import { OnlineTaskCategory } from '../onlineTaskCategory';
import { Registration } from '../registration/registration';
import { OnlineTasks } from '../sending/onlineTasks';
import { WebserviceQueue } from '../sending/webserviceQueue';
import { StoredTexts } from '../storedTexts';
import { SetDeviceReassignmentStatusTask } from '../webservice/task/wsqTaskSetDeviceReassignmentStatus';
import { WebService } from '../webservice/webservice';

/**
 * Sends data and statistics about the device to the back-end, and knows the group that its configuration comes from.
 */
@Service()
export class DeviceInfo {
  @Inject(() => Device) private readonly device!: Device;
  @Inject(() => Transponder) private readonly transponder!: Transponder;
  @Inject(() => AppInfo) private readonly app!: AppInfo;
  @Inject(() => Registration) private readonly registration!: Registration;
  @Inject(() => Mdm) private readonly mdm!: Mdm;
  @Inject(() => Bluetooth) private readonly bluetooth!: Bluetooth;
  @Inject(() => WebService) private readonly webService!: WebService;
  @Inject(() => OnlineTasks) private readonly onlineTasks!: OnlineTasks;
  @Inject(() => Navigation) private readonly navigation!: Navigation;
  @Inject(() => StoredTexts) private readonly texts!: StoredTexts;
  @Inject(() => WebserviceQueue) private readonly webserviceQueue!: WebserviceQueue;
  @Inject(() => Reporting) private readonly reporting!: Reporting;

  /**
   * Addresses that have already triggered a request. The list is held in memory only, so it is
   * empty again after a restart.
   */
  private lastBackendUrls: string[] = [];
  /**
   * An empty text means that there is no licence or that the stored one has not arrived yet.
   */
  private navigationDeviceId = '';

  constructor() {
    Container.fillInjectionsOf(this);
    // The default turns a missing text into '', the same value that saveNavigationLicence uses for
    // no licence.
    this.texts.subscribe('navigationDeviceId', (text = '') => {
      this.navigationDeviceId = text;
    });
  }

  /** Sends the data about the device. A failed attempt is repeated until it succeeds. */
  async requestSetDeviceInfo(): Promise<void> {
    const { device, transponder } = this;
    // Ends without an error, so a caller cannot tell from the result whether anything was sent.
    if (this.app.type === 'LIVECONFIG' || !this.registration.getDeviceId()) return;
    // Collected outside the try block, because the task for a failed attempt needs the same data.
    // The licence is read after the wait for the navigation app, so a change during that wait is
    // still included.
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
      navigationSwInformations: await this.getNavigationInformations(),
      transponderInformations: {
        Supported: '',
        DeviceName: transponder.getInfo().deviceName,
        VendorID: transponder.getInfo().vendorId,
        ProductID: transponder.getInfo().productId,
        ManufacturerName: transponder.getInfo().manufacturerName,
        ProductString: transponder.getInfo().productName,
        SerialNumber: transponder.getInfo().serialNumber,
      },
      navigationDeviceId: this.navigationDeviceId,
    };
    try {
      await whileBusy(false, () => this.webService.setQoreDeviceInfo(info));
    } catch (error) {
      // The task is noted before the error goes on, so a caller may ignore the error. If noting
      // the task fails, that error replaces the first one.
      await this.onlineTasks.set(OnlineTaskCategory.CATEGORY_DEVICEINFO, true, info);
      throw error;
    }
  }

  sendDeviceInfo(): void {
    this.requestSetDeviceInfo().catch(ignoreError);
  }

  /**
   * For the addresses A, B, A, only the first two calls lead to a request. An address is noted
   * before the attempt and whatever its outcome, so repeating a failed upload is left to
   * OnlineTasks.
   */
  onBackendUrlChanged(url: string): void {
    if (this.lastBackendUrls.includes(url)) return;
    this.lastBackendUrls.push(url);
    this.sendDeviceInfo();
  }

  getBackendUrl(): string {
    return this.webService.getBackendUrl();
  }

  /**
   * Both texts are '' if the navigation app gives no information.
   */
  private async getNavigationInformations(): Promise<{ PackageName: string; PackageVersion: string }> {
    const info = await this.navigation.getPackageInfo();
    return { PackageName: info?.packageName ?? '', PackageVersion: info?.versionName ?? '' };
  }

  /**
   * Treats null and undefined as ''. The field has to be set before sendDeviceInfo is called,
   * because the request reads the licence from there; it also makes a second call with the same
   * licence return at once.
   */
  saveNavigationLicence(licence?: string | null): void {
    const id = licence ?? '';
    if (id === this.navigationDeviceId) return;
    this.navigationDeviceId = id;
    this.texts.save('navigationDeviceId', id).catch(ignoreError);
    this.sendDeviceInfo();
  }

  /** Returns null if the back-end has no groups. */
  async getQoreDeviceConfigGroups(): Promise<{ group: string; groupNames: string[] } | null> {
    const { DeviceGroups, CurrentDeviceGroup } = await whileBusy(false, () =>
      this.webService.getQoreDeviceConfigGroups(),
    );
    // Covers a missing list, null and an empty list.
    if (!DeviceGroups?.length) return null;
    // A group is chosen by its name in setQoreDeviceConfigGroup, so one without a name is left
    // out: 'A' and '' give ['A'].
    const groupNames = DeviceGroups.map(({ Name }) => Name ?? '').filter(Boolean);
    return { group: CurrentDeviceGroup?.Name ?? '', groupNames };
  }

  setQoreDeviceConfigGroup(name: string): Promise<void> {
    return whileBusy(false, () => this.webService.setQoreDeviceConfigGroup(name));
  }

  /** Reports how far the device has been moved to another group, fleet, vehicle or communication object. */
  setDeviceReassignmentStatus(
    ...status: Parameters<typeof SetDeviceReassignmentStatusTask.create>
  ): Promise<void> {
    // The parameters are taken from the create method of the task, so the compiler reports callers
    // that no longer fit it. The status goes through the queue instead of directly to the web
    // service.
    return this.webserviceQueue.enqueue(SetDeviceReassignmentStatusTask.create(...status));
  }

  /**
   * Here the caller decides whether the driver has to wait. The task gets no data, because
   * uploadStatistics reads the entries afresh whenever it runs.
   */
  sendDeviceStats(sync?: boolean): Promise<void> {
    return whileBusy(sync, () =>
      this.onlineTasks.tryUntilDone(
        OnlineTaskCategory.CATEGORY_DEVICESTATS,
        undefined,
        () => this.uploadStatistics(),
        {
          replace: true,
        },
      ),
    );
  }

  /** Sends the statistics, and deletes them on the device. */
  async uploadStatistics(): Promise<void> {
    const report = (level: ReportingLevel, text: string, value: LogValue) =>
      this.reporting.report(
        level,
        ['application', 'communication'],
        'application/application',
        '_sendDeviceStats',
        text,
        value,
      );
    const { IMPORTANT, NORMAL } = ReportingLevel;
    // A failure to read is reported and thrown on, so that nothing is sent and the attempt counts
    // as failed.
    const entries = await this.reporting.getStatEntries().catch((error) => {
      report(IMPORTANT, 'query device stats database error', ['error', error]);
      throw error;
    });
    // Has to succeed before anything is deleted: if the request fails, the entries stay on the
    // device for another attempt.
    await this.webService.sendDeviceStats(this.registration.getDeviceId(), moment(), entries);
    // Deletes only the entries that were read, so that those added during the upload are kept. A
    // failure to delete is reported but not thrown, since the upload itself has succeeded.
    await this.reporting.deleteStatEntries(entries.map(({ id }) => id)).then(
      (count) => report(NORMAL, 'querying and deleting device stats successful', ['count', count]),
      (error) => report(IMPORTANT, 'delete device stats database error', ['error', error]),
    );
  }
}
