import { ECDSA, type PrivateJwk } from '../../src/model/webservice/auth/crypto';
import { createDeviceToken } from '../../src/model/webservice/auth/deviceToken';
import type { PluginFactory } from '../bridge';
import type { ControlChannelConfiguration, ControlChannelServer, ControlChannelState } from '../plugins';

/** Between two tries to connect; it doubles until the back-end accepts the device. */
const FIRST_PAUSE = 1000;
const LONGEST_PAUSE = 60_000;

const getConnection = () =>
  (navigator as Navigator & { connection?: EventTarget & { type?: string } }).connection;

/** Some back-ends are there on Wi-Fi alone. A browser does not tell the name of the network. */
function chooseUrl(servers: ControlChannelServer[]): string {
  const reachable = servers.filter(({ webSocketUrl }) => webSocketUrl);
  const isOnWifi = getConnection()?.type === 'wifi';
  const onWifi = reachable.find(({ networkType, networkName }) => networkType === 'wifi' && !networkName);
  return ((isOnWifi && onWifi) || reachable[0])?.webSocketUrl ?? '';
}

/** What the connection depends on. Texts of notifications are not among it, nor is the time at which it began. */
const toKey = (configuration?: ControlChannelConfiguration) =>
  JSON.stringify({ ...configuration, translations: undefined, serverTimeOffset: undefined });

function parseMessage(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}

/**
 * Keeps a WebSocket open to the back-end. The first message proves the device, the first answer says that the back-end
 * has accepted it, and every further one is a pushed record.
 */
export const controlChannel: PluginFactory = (emit) => {
  let configuration: ControlChannelConfiguration | undefined;
  let state: ControlChannelState = { state: 'disconnected', webSocketUrl: '', hostAddress: '' };
  let socket: WebSocket | undefined;
  let waiting: ReturnType<typeof setTimeout> | undefined;
  let pause = FIRST_PAUSE;

  const setState = (changes: Partial<ControlChannelState>) => {
    state = { ...state, ...changes };
    emit('state', state);
  };

  const greet = async (socket: WebSocket, configuration: ControlChannelConfiguration) => {
    const { deviceNo, uniqueDeviceNo, jwk, serverTimeOffset } = configuration;
    const key = await ECDSA.fromPrivateJWK(jwk as PrivateJwk);
    const now = serverTimeOffset ? performance.now() + serverTimeOffset : Date.now();
    const { text } = await createDeviceToken(key, deviceNo, now);
    socket.send(JSON.stringify({ Token: text, Device: { No: deviceNo, UniqueNo: uniqueDeviceNo } }));
  };

  const open = (url: string, configuration: ControlChannelConfiguration) => {
    const opened = new WebSocket(url);
    socket = opened;
    setState({ state: 'connecting', webSocketUrl: url, hostAddress: new URL(url).hostname });
    opened.onopen = () => {
      greet(opened, configuration).catch(() => opened.close());
    };
    opened.onmessage = ({ data }) => {
      if (socket !== opened) return;
      if (state.state === 'connected') emit('message', parseMessage(data));
      else {
        pause = FIRST_PAUSE;
        setState({ state: 'connected' });
      }
    };
    opened.onclose = () => {
      if (socket !== opened) return;
      setState({ state: 'disconnected' });
      // Not all devices come back at once.
      waiting = setTimeout(connect, pause * (1 + Math.random()));
      pause = Math.min(2 * pause, LONGEST_PAUSE);
    };
  };

  const connect = () => {
    clearTimeout(waiting);
    const last = socket;
    socket = undefined;
    last?.close();
    setState({ state: 'disconnected', webSocketUrl: '', hostAddress: '' });
    const url = configuration && chooseUrl(configuration.servers);
    if (url) open(url, configuration!);
  };

  const followNetwork = () => {
    if (
      !configuration ||
      (state.state === 'connected' && chooseUrl(configuration.servers) === state.webSocketUrl)
    )
      return;
    pause = FIRST_PAUSE;
    connect();
  };
  addEventListener('online', followNetwork);
  getConnection()?.addEventListener('change', followNetwork);

  return {
    getState: () => state,
    configure(changed: ControlChannelConfiguration) {
      const isSame = toKey(changed) === toKey(configuration);
      configuration = changed;
      if (isSame) return;
      try {
        connect();
      } catch (error) {
        // This page may not connect to such an address, now or later.
        configuration = undefined;
        throw error;
      }
    },
  };
};
