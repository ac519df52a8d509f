import { deployment } from '../deployment';

/** Requests and their limits. A value of the Wi-Fi block that is empty or 0 falls back to the general one. */
export const backendCommunication = {
  backendUrl: deployment.backendUrl,
  /** Pairs of a window in seconds and the number of requests that locks the device within it. */
  dataLockParams: [] as [seconds: number, requests: number][],
  lockDeviceByDataLock: false,
  requestTimeout: 240, // seconds
  requestTimeoutOffset: 60, // seconds more for each full 128 KiB of the request
  wifi: {
    backendUrl: '',
    dataLockParams: [] as [seconds: number, requests: number][],
    requestTimeout: 0,
    requestTimeoutOffset: 0,
  },
  trainingMode: false,
};
