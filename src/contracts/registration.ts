import type { Signal } from '../core/signal';

/** How the items of a registration have changed. Items that stayed the same are missing. */
export interface RegistrationChanges {
  readonly branch?: unknown;
}

/** The driver, vehicle, branch and tour for which this device is registered. */
export abstract class Registration {
  /** The number of the device at the back-end; empty while the device is not registered. */
  abstract getDeviceId(): string;
  abstract getVehicleNo(): string;
  /** The branch that the driver works for; empty while none is registered. */
  abstract getBranch(): string;
  /** Row id of the stored registration; 0 while there is none. */
  abstract getRegistrationId(): number;
  /** Dispatched when items have changed, with the new record. */
  abstract readonly registrationChangedEvent: Pick<
    Signal<[changed: RegistrationChanges, registration: unknown]>,
    'add' | 'remove'
  >;
}
