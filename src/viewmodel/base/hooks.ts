import type { GroupageSet } from '../../model/data/groupage/groupageSet';

/** Members that a workflow may bring. Whoever calls one looks for it at that moment. */
export interface Hooks {
  /** The settings of the module are other ones now. */
  onSettingsChanged?(): unknown;
  /** The tours of the module were read anew. */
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
  /** A call has ended. */
  onPhoneEvent?(event: object): unknown;
  /** The payment terminal answers. */
  onEPaymentMessage?(message: object): unknown;
}
