import type { Signal } from '../core/signal';

/** What became of the items that have changed. */
export interface RegistrationChanges {
  readonly branch?: unknown;
}

/** Who drives what with this device. */
export abstract class Registration {
  /** The number that the back-end knows the device by; empty while none is registered. */
  abstract getDeviceId(): string;
  abstract getVehicleNo(): string;
  /** The branch that the driver works for; empty while none is registered. */
  abstract getBranch(): string;
  /** Row of the stored registration; 0 while there is none. */
  abstract getRegistrationId(): number;
  /** Dispatched when items have changed, with the new record. */
  abstract readonly registrationChangedEvent: Pick<
    Signal<[changed: RegistrationChanges, registration: unknown]>,
    'add' | 'remove'
  >;
}
