import { deployment } from '../deployment';

interface Connection {
  backendUrl: string;
  /** Each pair locks the device if this many requests were sent within this many seconds. */
  dataLockParams: [seconds: number, requests: number][];
  requestTimeout: number; // seconds
  requestTimeoutOffset: number; // seconds more for each full 128 KiB of the request
}

interface BackendCommunication extends Connection {
  lockDeviceByDataLock: boolean;
  /**
   * Values for Wi-Fi. If a value is empty or 0, the general value applies. Further members, under any name, contain the
   * values for a single network, which is named by `ssid`.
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
