import { deployment } from '../deployment';

interface Connection {
  backendUrl: string;
  /**
   * Each pair is a limit: if the device has sent this many requests within this many seconds, it switches the data lock
   * on.
   */
  dataLockParams: [seconds: number, requests: number][];
  requestTimeout: number; // seconds
  requestTimeoutOffset: number; // seconds more for each full 128 KiB of the request
}

interface BackendCommunication extends Connection {
  lockDeviceByDataLock: boolean;
  /**
   * Values for Wi-Fi. If a value is empty or 0, the general value applies. Each further member contains the values for
   * a single network. Its own name does not matter, because its `ssid` names the network.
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
