import type { NetworkConnection } from '../../settings/core/backendCommunication';
import type { RequestWindow } from './requestLimit';

const DEFAULT_TIMEOUT = 120;

export interface ConnectionSettings {
  backendUrl: string;
  dataLockParams: readonly RequestWindow[];
  /** Seconds, like the next. */
  requestTimeout: number;
  requestTimeoutOffset: number;
}

type Source = Partial<ConnectionSettings> | undefined;

const isSet = (value: unknown): boolean => (Array.isArray(value) ? value.length > 0 : !!value);

const isNetworkConnection = (value: unknown): value is NetworkConnection =>
  typeof value === 'object' && value !== null && 'ssid' in value;

/**
 * How to reach the back-end. Each value comes from the first place that sets it: the Wi-Fi network in use, any Wi-Fi,
 * any connection.
 *
 * @param wifi when the device is on Wi-Fi; the name is empty until it is connected
 */
export function findConnectionSettings(
  general: (Source & { wifi?: Record<string, unknown> }) | undefined,
  wifi?: { ssid: string },
): ConnectionSettings {
  const networks = Object.values(general?.wifi ?? {}).filter(isNetworkConnection);
  const network = wifi?.ssid ? networks.find(({ ssid }) => String(ssid) === wifi.ssid) : undefined;
  const sources: Source[] = wifi ? [network, general?.wifi, general] : [general];
  const find = <Name extends keyof ConnectionSettings>(name: Name): ConnectionSettings[Name] | undefined =>
    sources.find((source) => isSet(source?.[name]))?.[name];
  return {
    backendUrl: find('backendUrl') ?? '',
    dataLockParams: find('dataLockParams') ?? [],
    requestTimeout: find('requestTimeout') ?? DEFAULT_TIMEOUT,
    requestTimeoutOffset: find('requestTimeoutOffset') ?? 0,
  };
}
