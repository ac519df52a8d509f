import type { MdSettings } from '../../masterData/mdSettings';
import type { RequestWindow } from './requestLimit';

const PATH = 'core.backendCommunication';
const DEFAULT_TIMEOUT = 120;

export interface ConnectionSettings {
  backendUrl: string;
  dataLockParams: readonly RequestWindow[];
  /** In seconds, like `requestTimeoutOffset`. */
  requestTimeout: number;
  requestTimeoutOffset: number;
}

/** The valid values of one group of settings. */
interface Connection extends Partial<ConnectionSettings> {
  ssid?: string;
}

const isText = (value: unknown): value is string => typeof value === 'string';

const isWindow = (value: unknown): value is RequestWindow =>
  Array.isArray(value) && value[0] > 0 && value[1] > 0;

const readNumber = (value: unknown): number | undefined => (Number(value) > 0 ? Number(value) : undefined);

/**
 * Reads the valid values of a group of settings. With an invalid value, the device might never reach the back-end
 * again, and so never get better settings.
 */
function readConnection(group: unknown): Connection {
  const { ssid, backendUrl, dataLockParams, requestTimeout, requestTimeoutOffset } = Object(group);
  const windows = Array.isArray(dataLockParams) ? dataLockParams.filter(isWindow) : [];
  return {
    ssid: ssid ? String(ssid) : undefined,
    backendUrl: isText(backendUrl) ? backendUrl.trim().replace(/[^/]$/, '$&/') || undefined : undefined,
    dataLockParams: windows.length > 0 ? windows : undefined,
    requestTimeout: readNumber(requestTimeout),
    requestTimeoutOffset: readNumber(requestTimeoutOffset),
  };
}

/** Reads the settings for any connection, for any Wi-Fi, and for single Wi-Fi networks. */
export function readConnections(settings: MdSettings) {
  const group = settings.getGroup(PATH);
  return {
    general: readConnection({ ...group, backendUrl: settings.getUsable(`${PATH}.backendUrl`, isText) }),
    anyWifi: readConnection(group.wifi),
    networks: Object.values(Object(group.wifi))
      .map(readConnection)
      .filter(({ ssid }) => ssid),
  };
}

/**
 * Returns how to reach the back-end. Each value comes from the first settings that have it: those for the Wi-Fi network
 * in use, for any Wi-Fi, or for any connection.
 *
 * @param wifi missing if the device is not on Wi-Fi; the name is empty until it is connected
 */
export function findConnectionSettings(settings: MdSettings, wifi?: { ssid: string }): ConnectionSettings {
  const { general, anyWifi, networks } = readConnections(settings);
  const network = wifi?.ssid ? networks.find(({ ssid }) => ssid === wifi.ssid) : undefined;
  const sources = wifi ? [network, anyWifi, general] : [general];
  const find = <Name extends keyof ConnectionSettings>(name: Name): Connection[Name] =>
    sources.find((source) => source?.[name] !== undefined)?.[name];
  return {
    backendUrl: find('backendUrl') ?? '',
    dataLockParams: find('dataLockParams') ?? [],
    requestTimeout: find('requestTimeout') ?? DEFAULT_TIMEOUT,
    requestTimeoutOffset: find('requestTimeoutOffset') ?? 0,
  };
}
