import type { OpaqueRecord, PaymentPlugin } from '../../platform/plugins';
import { Service } from '../core/dependencyInjection';
import { TypedEventEmitter } from '../core/events';
import { wrapPlugin } from './error';
import { delegateToPlugin, listenTo } from './plugin';

export interface Payment extends Pick<PaymentPlugin, 'sendRequest'> {}

/** The payment terminal. Its response to a request comes as an event, possibly before `sendRequest` resolves. */
@Service()
export class Payment {
  private readonly onResponseEmitter = new TypedEventEmitter<OpaqueRecord>();
  readonly onResponse = this.onResponseEmitter.event;

  private plugin?: PaymentPlugin;

  static {
    delegateToPlugin(Payment.prototype, ['sendRequest'], (payment) => payment.plugin);
  }

  initialize(entry?: PaymentPlugin): void {
    this.plugin = wrapPlugin(entry);
    if (this.plugin) listenTo(this.plugin, { response: (response) => this.onResponseEmitter.emit(response) });
  }
}
