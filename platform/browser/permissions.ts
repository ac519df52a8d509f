import type { PermissionStates } from '../plugins';

/**
 * Milliseconds to wait for the user's answer, because the start of the app waits for it and a prompt can stay open for
 * ever.
 */
const TIMEOUT = 5000;

interface Permission {
  getState(): Promise<string>;
  /** Makes the browser ask the user. Resolves if the user allows the access. */
  ask?(): Promise<unknown>;
}

async function queryState(name: string): Promise<string> {
  try {
    return (await navigator.permissions.query({ name: name as PermissionName })).state;
  } catch {
    return 'prompt';
  }
}

/**
 * The permission to use a camera or microphone. If there is no such device, it counts as granted, because the user
 * cannot grant anything.
 */
const forMedia = (name: string, kind: MediaDeviceKind, constraints: MediaStreamConstraints): Permission => ({
  async getState() {
    const devices = (await navigator.mediaDevices?.enumerateDevices()) ?? [];
    return devices.some((device) => device.kind === kind) ? queryState(name) : 'granted';
  },
  async ask() {
    const stream = await navigator.mediaDevices.getUserMedia(constraints);
    for (const track of stream.getTracks()) track.stop();
  },
});

const permissions: Record<string, Permission> = {
  storage: { getState: async () => 'granted' },
  camera: forMedia('camera', 'videoinput', { video: true }),
  microphone: forMedia('microphone', 'audioinput', { audio: true }),
  location: {
    getState: () => queryState('geolocation'),
    ask: () => new Promise((resolve, reject) => navigator.geolocation.getCurrentPosition(resolve, reject)),
  },
  notification: {
    getState: async () => (typeof Notification === 'undefined' ? 'denied' : Notification.permission),
  },
};

async function request({ getState, ask }: Permission): Promise<string> {
  const state = await getState();
  if (state === 'granted' || !ask) return state;
  const waiting = new Promise<never>((_, reject) => setTimeout(reject, TIMEOUT));
  return Promise.race([ask(), waiting]).then(() => 'granted', getState);
}

async function collect(names: string[], read: (permission: Permission) => Promise<string>) {
  const states: PermissionStates = {};
  await Promise.all(
    names.map(async (name) => {
      const permission = permissions[name];
      states[name] = permission ? await read(permission) : 'denied';
    }),
  );
  return states;
}

export const checkPermissions = (): Promise<PermissionStates> =>
  collect(['storage', 'camera', 'microphone', 'location'], ({ getState }) => getState());

export const requestPermissions = (names: string[]): Promise<PermissionStates> => collect(names, request);
