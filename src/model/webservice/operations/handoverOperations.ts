import { base64ToUint8 } from '../../../core/base64';
import type { HostRecord } from '../../../core/objectSerializer';
import type { Address } from '../../data/address';
import { api } from '../api';
import type { WebService } from '../webservice';

/** Operations for the handover of goods. */
export const handover = {
  /** Returns the people who have signed at an address before, in the form of the back-end. */
  async getLastSigner(
    address: Address,
    searchMode?: string,
    options?: { interface?: string } | null,
  ): Promise<HostRecord[]> {
    if (this._trainingMode) return [];
    const service =
      options?.interface === 'OrderManagementProcessing' ? api.OrderManagementProcessing : api.OrderData;
    const Reqdata = { Address: this.serializer.serialize(address, 'Address'), SearchMode: searchMode };
    return (await this.client.request(service.GetLastSignerForAddress, { Reqdata })).Response?.Signers ?? [];
  },

  /** Returns the electronic consignment note as a PDF, or null if there is none. */
  async getECMR(taskId: string): Promise<Uint8Array | null> {
    const { Result } = await this.client.request(api.ECMR.GetEcmrOfTask, { Reqdata: { TaskId: taskId } });
    if (Result?.ErrorType === 'NO_ERROR' && Result.Pdf) return base64ToUint8(Result.Pdf);
    this.reporting.report(
      this.reporting.LEVEL_NORMAL,
      ['communication', 'groupage'],
      'model/webservice/groupageWs',
      'getECMR',
      Result?.ErrorType === 'NO_ERROR'
        ? 'getECMR returns unexpected empty response'
        : `getECMR returns unexpected error type: ${Result?.ErrorType}`,
    );
    return null;
  },
} satisfies ThisType<WebService>;
