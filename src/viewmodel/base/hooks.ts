import type { GroupageSet } from '../../model/data/groupage/groupageSet';

/**
 * Members that a workflow may add to its view model. Callers look them up at each call, because they may be added late.
 */
export interface Hooks {
  /** Called when the settings have changed. */
  onSettingsChanged?(): unknown;
  /** Called when the tours of the module were read again. */
  onDataUpdate?(set: GroupageSet, previous: GroupageSet): unknown;
  onRegistrationChanged?(changes: unknown, registration: unknown): unknown;
  onHardwareKeyEvent?(
    keyCode: number,
    keyAction: number,
    scanCode: number,
    repeatCount: number,
    systemTimeInMillis: number,
    symbolicKeyName: string,
  ): unknown;
  /** Called when a phone call has ended. */
  onPhoneEvent?(event: object): unknown;
  /** Called with each answer of the payment terminal. */
  onEPaymentMessage?(message: object): unknown;
}
