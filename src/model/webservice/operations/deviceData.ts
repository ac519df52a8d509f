import type { ServerAnswer } from '../client';
import type { WebService } from '../webservice';

/** What the device reports of itself, and what it gets for itself. */
export const deviceData = {
  /** Tells the back-end that the device locks itself, or no longer does. */
  sendDataLock(uniqueDeviceNo: string, deviceNo: string, lock: boolean): Promise<void> {
    return this.registrationWs.setDeviceLocked(uniqueDeviceNo, deviceNo, this.deviceType, lock);
  },

  /** For operations that only a configuration knows. */
  sendGenericRequest(serviceName: string, methodName: string, payload: object): Promise<ServerAnswer> {
    return this.client.request({ httpMethod: 'POST', serviceName, methodName }, payload);
  },
} satisfies ThisType<WebService>;
