import { deployment } from '../deployment';

interface Connection {
  backendUrl: string;
  /** Each pair locks the device when so many requests were sent within so many seconds. */
  dataLockParams: [seconds: number, requests: number][];
  requestTimeout: number; // seconds
  requestTimeoutOffset: number; // seconds more for each full 128 KiB of the request
}

interface BackendCommunication extends Connection {
  lockDeviceByDataLock: boolean;
  /**
   * On Wi-Fi; a value that is empty or 0 falls back to the general one. A further member, under any name, says what holds
   * in the network that its `ssid` names.
   */
  wifi: Connection & Record<string, unknown>;
  trainingMode: boolean;
}

export const backendCommunication: BackendCommunication = {
  backendUrl: deployment.backendUrl,
  dataLockParams: [],
  lockDeviceByDataLock: false,
  requestTimeout: 240,
  requestTimeoutOffset: 60,
  wifi: {
    backendUrl: '',
    dataLockParams: [],
    requestTimeout: 0,
    requestTimeoutOffset: 0,
  },
  trainingMode: false,
};
