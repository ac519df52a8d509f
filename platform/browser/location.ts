import type { PluginFactory } from '../bridge';
import type { LocationFix, LocationState } from '../plugins';

const toFix = ({ coords, timestamp }: GeolocationPosition): LocationFix => ({
  systemTime: Date.now(),
  time: timestamp,
  live: true,
  latitude: coords.latitude,
  longitude: coords.longitude,
  accuracy: coords.accuracy,
  altitude: coords.altitude ?? undefined,
  speed: coords.speed ?? undefined,
  bearing: coords.heading ?? undefined,
});

/** Positions of the browser, which asks the user for permission when the first one is needed. */
export const location: PluginFactory = (emit) => {
  let watch: number | undefined;
  let timeToFirstFix = -1;
  // The browser changes the member `state` of this object when the user allows or denies the access.
  const permission = Promise.resolve(navigator.permissions?.query({ name: 'geolocation' })).catch(
    () => undefined,
  );

  const getState = async (): Promise<LocationState> => ({
    providerState: 'available',
    enabledState: (await permission)?.state === 'denied' ? 'disabled' : 'enabled',
    activityState: watch === undefined ? 'stopped' : 'started',
    timeToFirstFix,
  });
  const emitState = async () => emit('state', await getState());
  permission.then((status) => status?.addEventListener('change', emitState));

  const end = () => {
    if (watch !== undefined) navigator.geolocation.clearWatch(watch);
    watch = undefined;
  };

  return {
    getState,
    start({ powerSavingEnabled }: { powerSavingEnabled: boolean }) {
      end();
      const started = performance.now();
      timeToFirstFix = -1;
      watch = navigator.geolocation.watchPosition(
        (position) => {
          if (timeToFirstFix < 0) {
            timeToFirstFix = Math.round(performance.now() - started);
            emitState();
          }
          emit('location', toFix(position));
        },
        // An error needs no reaction: the browser keeps trying, and `getState` reports a missing permission.
        () => undefined,
        { enableHighAccuracy: !powerSavingEnabled },
      );
      return emitState();
    },
    stop() {
      end();
      return emitState();
    },
  };
};
