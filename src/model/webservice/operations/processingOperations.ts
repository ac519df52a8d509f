import { isTruthy, keep } from '../../../core/fields';
import type { ComObject } from '../../data/comObject';
import type { Registration } from '../../data/registrationRecord';
import { api } from '../api';
import { tourServices } from '../groupageWs';
import { sampleEndpoints, sampleGates, sampleStatuses } from '../trainingSamples';
import type { WebService } from '../webservice';

interface InterfaceOptions {
  /** The service to ask, by its name in the settings. */
  interface?: string;
  directHostId?: string;
}

interface AddresseeOptions {
  comObj?: ComObject | null;
  requestComObj?: ComObject | null;
}

/** Operations for the processing of loads in depots and hubs. */
export const processing = {
  async getConfigurationFromHost(
    processingType: string,
    options: InterfaceOptions & { measuringPoint?: string } = {},
  ): Promise<object[]> {
    if (this._trainingMode) return [];
    const Reqdata = {
      ProcessingType: processingType,
      ...keep(isTruthy, { DirectHostId: options.directHostId, SearchString: options.measuringPoint }),
    };
    const operation = this.groupageWs.getProcessingServiceInterface(options.interface).GetConfiguration;
    return (await this.client.request(operation, { Reqdata })).Response?.Configuration ?? [];
  },

  async getGatesFromHost(
    processingType: string,
    options: InterfaceOptions = {},
  ): Promise<{ Name: string; No: string }[]> {
    if (this._trainingMode) return sampleGates;
    const Reqdata = {
      ProcessingType: processingType,
      ...keep(isTruthy, { DirectHostId: options.directHostId }),
    };
    const operation = this.groupageWs.getProcessingServiceInterface(options.interface).GetGates;
    return (await this.client.request(operation, { Reqdata })).Response?.Gates ?? [];
  },

  /**
   * Returns the definitions of statuses in nested tables: by checkpoint, by level, by "default" or "status", and by the
   * code of the status. If `options` has no checkpoint, adds one to it.
   */
  async getStatusMasterData(options: {
    checkpoint?: string;
    measuringPoint?: string;
    uniqueIdentifier?: string;
    directHostId?: string;
  }): Promise<object> {
    options.checkpoint ||= 'GROUPAGE_SERVICE_LOAD';
    if (this._trainingMode) return sampleStatuses;
    const { checkpoint, measuringPoint, uniqueIdentifier = '', directHostId } = options;
    const name = this.mdSettings.getSettings<string | undefined>(`processingProcess.${checkpoint}.interface`);
    const Reqdata = {
      SearchString: measuringPoint,
      UniqueIdentifier: uniqueIdentifier,
      ProcessingType: checkpoint,
      ...keep(isTruthy, { DirectHostId: directHostId }),
    };
    const operation = this.groupageWs.getProcessingServiceInterface(name).GetQorEStatusMasterData;
    return (await this.client.request(operation, { Reqdata })).Response?.StatusMasterData ?? {};
  },

  async getDirectHostEndpoints(): Promise<{ Id: string; Provider: string }[]> {
    if (this._trainingMode) return sampleEndpoints;
    const operation = api.MasterData.GetGroupageServiceDirectHostEndpoints;
    return (await this.client.request(operation, { Reqdata: {} })).Result ?? [];
  },

  /** Returns the path of the service for tour data. */
  getServiceInterface({ interface: name = '' }: InterfaceOptions = {}): string {
    return `${tourServices[name] ?? 'OrderData'}/json`;
  },

  /** Returns the addressee whose data are requested. */
  getServiceInterfaceComObj(
    { comObj, requestComObj }: AddresseeOptions,
    registration?: Registration | null,
    preferRequest = false,
  ): ComObject | null {
    return (preferRequest && requestComObj) || comObj || registration?.comObj || null;
  },
} satisfies ThisType<WebService>;
