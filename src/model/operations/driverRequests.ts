import { whileBusy } from '../../core/whileBusy';
import type { Model } from '../model';
import { OnlineTaskCategory } from '../sending/onlineTaskCategory';
import type { WebService } from '../webservice/webservice';

/** A request that is about one driver. */
export interface OfDriver {
  no: string;
}

/** What the back-end asks of the registered driver, and knows of him. */
export const driverRequests = {
  /** Gives the driver whose licence has this tag, as the back-end has him. */
  driverLicenseCheck(serialNumber: string): ReturnType<WebService['driverLicenseCheck']> {
    const registration = this.registration.getRegistration();
    return whileBusy(false, () => this.webService.driverLicenseCheck(serialNumber, registration));
  },

  /** Learns when the driver has to show the licence next. */
  checkDriverLicenseTask(): Promise<void> {
    return this._requestOfDriver(OnlineTaskCategory.CATEGORY_DRIVER_LICENSE, {}, (request) =>
      this._fetchDriverLicenseTask(request),
    );
  },

  async _fetchDriverLicenseTask({ no }: OfDriver): Promise<void> {
    const task = await this.webService.getDriverLicenseCheckTask(no);
    if (this._isDriver(no)) await this.registration.saveDriverLicenseCheckData(task);
    this.getNextDueDateForDriverLicenseCheck();
  },

  /** Repeated until it succeeds, or another driver is registered. */
  async _requestOfDriver<Request extends object>(
    category: OnlineTaskCategory,
    request: Request,
    fetch: (request: Request & OfDriver) => Promise<void>,
  ): Promise<void> {
    const no = this.registration.getDriverId();
    if (!no) return;
    const parameters = { ...request, no };
    const options = { replace: true, isNews: true };
    await whileBusy(false, () => this._tryUntilDone(category, parameters, () => fetch(parameters), options));
  },

  /** While the back-end answered, another one may have taken over. */
  _isDriver(no: string): boolean {
    return no === this.registration.getDriverId();
  },
} satisfies ThisType<Model>;
