import { AppInfo } from '../../core/appInfo';
import { AppStack } from '../../core/appStack';
import { Container, Inject, Service } from '../../core/dependencyInjection';
import { ignoreError } from '../../core/ignoreError';
import { Router } from '../../core/router';
import { Signal } from '../../core/signal';
import { whileBusy } from '../../core/whileBusy';
import { Device } from '../../device/device';
import { Transmission } from '../driverWork/transmission';
import { OnlineTaskCategory, OnlineTaskPriority } from '../onlineTaskCategory';
import { Registration } from '../registration/registration';
import { OnlineTasks } from '../sending/onlineTasks';
import { StoredTexts } from '../storedTexts';
import { WebService } from '../webservice/webservice';

const STORED_AS = 'lockWebrequests';

/** Locks requests to the back-end. While they are locked, only urgent ones are sent. */
@Service()
export class DataLock {
  @Inject(() => WebService) private readonly webService!: WebService;
  @Inject(() => Transmission) private readonly transmission!: Transmission;
  @Inject(() => Device) private readonly device!: Device;
  @Inject(() => Registration) private readonly registration!: Registration;
  @Inject(() => OnlineTasks) private readonly onlineTasks!: OnlineTasks;
  @Inject(() => AppInfo) private readonly app!: AppInfo;
  @Inject(() => StoredTexts) private readonly texts!: StoredTexts;
  @Inject(() => AppStack) private readonly appStack!: AppStack;
  @Inject(() => Router) private readonly router!: Router;

  readonly dataLockEvent = new Signal<[locked: boolean]>();

  constructor() {
    Container.fillInjectionsOf(this);
    this.texts.subscribe(STORED_AS, (text) => {
      if (this.app.type !== 'VEHICLECHECK') this.webService.setDataLock(text === 'true');
      // In the app for vehicle checks, a lock ends with the next start, so that it never holds back a check.
      else if (text !== undefined) this.texts.save(STORED_AS, null).catch(ignoreError);
    });
  }

  getDataLock(): boolean {
    return this.webService.getDataLock();
  }

  /** Sets or lifts the lock on behalf of the back-end. */
  invokeDataLock(locked: boolean): void {
    if (locked === this.getDataLock()) return;
    this.webService.setDataLock(locked);
    this.keepDataLock(locked);
    if (!locked) this.transmission.triggerTransmission().catch(ignoreError);
  }

  /** Reports the lock to the back-end, now or as soon as possible. */
  sendDataLock(lock: boolean): Promise<unknown> {
    const uniqueDeviceId = this.device.getUniqueDeviceId();
    const deviceId = this.registration.getDeviceId();
    return this.onlineTasks.tryUntilDone(
      OnlineTaskCategory.CATEGORY_DATALOCK,
      { uniqueDeviceId, deviceId, lock },
      () => whileBusy(false, () => this.webService.sendDataLock(uniqueDeviceId, deviceId, lock)),
      { replace: true, priority: OnlineTaskPriority.PRIORITY_IMPORTANT },
    );
  }

  /** Called when the device has locked itself, after too many requests. */
  onLockedChanged(locked: boolean): void {
    if (!locked) return;
    this.sendDataLock(true).catch(ignoreError);
    this.keepDataLock(true);
  }

  private keepDataLock(locked: boolean): void {
    this.texts.save(STORED_AS, String(locked)).catch(ignoreError);
    this.dataLockEvent.dispatch(this.getDataLock());
  }

  unlockDisplay(): void {
    if (this.appStack.isWorkflowActive('lockDisplay')) this.router.routeTo('lockDisplay', { unlock: true });
  }
}
