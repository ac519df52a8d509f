import { ECDSA, type PrivateJwk } from '../../src/model/webservice/auth/crypto';
import { createDeviceToken } from '../../src/model/webservice/auth/deviceToken';
import type { PluginFactory } from '../bridge';
import type { ControlChannelConfiguration, ControlChannelServer, ControlChannelState } from '../plugins';

/** Milliseconds between two attempts to connect. The pause is doubled until the back-end accepts the device. */
const FIRST_PAUSE = 1000;
const LONGEST_PAUSE = 60_000;

const getConnection = () =>
  (navigator as Navigator & { connection?: EventTarget & { type?: string } }).connection;

/**
 * Returns the address to connect to. Some back-ends can only be reached on Wi-Fi, so on Wi-Fi, the address for all
 * Wi-Fi networks takes precedence. An address for a single network does not, because a browser does not know the name
 * of the network.
 */
function chooseUrl(servers: ControlChannelServer[]): string {
  const reachable = servers.filter(({ webSocketUrl }) => webSocketUrl);
  const isOnWifi = getConnection()?.type === 'wifi';
  const onWifi = reachable.find(({ networkType, networkName }) => networkType === 'wifi' && !networkName);
  return ((isOnWifi && onWifi) || reachable[0])?.webSocketUrl ?? '';
}

/**
 * Returns a text that only changes if a new connection is needed. It does not contain the texts of notifications and
 * the time offset, because the connection can stay if these change.
 */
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
 * Keeps a WebSocket to the back-end open. First, the device sends a token that proves its identity. The first answer
 * means that the back-end has accepted the device, and every later one is a push.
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
      // The random part prevents all devices from connecting at the same moment.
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
        // The browser does not allow this address, so it is not tried again when the network changes.
        configuration = undefined;
        throw error;
      }
    },
  };
};
