/*
 * Declares, as types only, the narrow view of the parent that the messenger code depends on.
 */
import type { Subscriber } from '../base/subscriptions';
import type { RegistrationFields } from '../registration/fields';

/**
 * Each name has to be a key of RegistrationFields, or the Pick below does not compile.
 */
type Registered =
  'comObj' | 'deviceId' | 'vehicleNo' | 'driverId' | 'coDriverId' | 'branch' | 'subcontractorNo' | 'tourNo';

/** The members of the module's view model that messages use. */
export interface MessengerParent extends Subscriber {
  readonly module: { step(result?: unknown): void };
  readonly registration: Pick<RegistrationFields, Registered>;
  readonly software: { launchApplicationByUri(uri: string, mimeType?: string): unknown };
  i18nTranslate(key: string): string;
  speak(text: string): Promise<void>;
}
