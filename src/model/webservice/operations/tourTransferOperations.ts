/*
 * Sends changes to the back-end: it completes or sends return orders and switches the transfer of
 * tours on or off. Return orders answer with tours through `readTours`, whereas a transfer only
 * reports success or failure by its promise. The methods must run on a WebService.
 */
import type { RequestDescription } from '../../../core/errors';
import { isTruthy, keep } from '../../../core/fields';
import type { ComObject } from '../../data/comObject';
import type { GroupageSet } from '../../data/groupage/groupageSet';
import { api } from '../api';
import type { TourOptions } from '../tourRequest';
import type { WebService } from '../webservice';

/** The labels to transfer. `isTour` is true if they are labels of whole tours. */
type Transfer = [
  labels: readonly string[],
  isTour?: boolean,
  options?: Pick<TourOptions, 'requestComObj'> | null,
];

/** Operations that transfer tours to other devices, and return goods to the depot. */
export const tourTransfer = {
  /** Completes the return order of a tour. Returns the changed tour. */
  completeRetourOrder(
    statusValue: string,
    processLabel: string,
    comObj?: ComObject | null,
  ): Promise<GroupageSet> {
    const ComObject = this._genWebServiceComObject(comObj, true);
    // The label ties the order to one tour; `sendRetourOrder` sends none.
    const Reqdata = { ProcessRefIdLabel: processLabel, StatusValue: statusValue, ComObject };
    // Has no sample, so in training mode no order is sent and no tours come back.
    return this.readTours(api.OrderData.CompleteRetourOrder, Reqdata);
  },

  sendRetourOrder(statusValue: string, comObj?: ComObject | null): Promise<GroupageSet> {
    const Reqdata = { StatusValue: statusValue, ComObject: this._genWebServiceComObject(comObj, true) };
    return this.readTours(api.OrderData.SendRetourOrder, Reqdata);
  },

  activateProcessForTransfer(...transfer: Transfer): Promise<void> {
    return this.switchTransfer(api.OrderData.ActivateProcessForTransfer, ...transfer);
  },

  deactivateProcessForTransfer(...transfer: Transfer): Promise<void> {
    return this.switchTransfer(api.OrderData.DeactivateProcessForTransfer, ...transfer);
  },

  async switchTransfer(operation: RequestDescription, ...[labels, isTour, options]: Transfer): Promise<void> {
    // Resolves without a request, so callers can go on as after a success.
    if (this._trainingMode) return;
    const ComObj = this._genWebServiceComObject(options?.requestComObj, true);
    // `isTour && 'TOUR'` gives 'TOUR' or a value that is not truthy. For single packages, `Type`
    // is therefore left out, as is a missing addressee.
    const Reqdata = { RefIdLabels: labels, ...keep(isTruthy, { ComObj, Type: isTour && 'TOUR' }) };
    // The answer is not used. A failed request rejects the promise, as nothing catches it here.
    await this.client.request(operation, { Reqdata });
  },
} satisfies ThisType<WebService>;
