/*
 * Fetches lists of master data and passes them on as the back-end sends them, except for packings,
 * which `readPackings` converts. Most operations only assemble the request data and leave the rest
 * to `read`, which sends it, picks the list out of the answer and wraps it with
 * `masterDataAnswer`. Settings in the group `core.masterData` can narrow the requests for drivers
 * and subcontractors. Operations that need no `Reqdata`, return nothing or may return null call
 * the client directly.
 */
import type { MasterDataAnswer, MasterDataParameters } from '../../../contracts/masterDataRequests';
import type { DateTime } from '../../../core/date';
import type { RequestDescription } from '../../../core/errors';
import { isNotEmpty, isTruthy, keep } from '../../../core/fields';
import type { HostRecord } from '../../../core/objectSerializer';
import { listOf, type OneOrMore } from '../../../core/oneOrMore';
import type { ComObject } from '../../data/comObject';
import { api } from '../api';
import type { ServerAnswer, WebServiceClient } from '../client';
import { hostFields, toHost } from '../hostFields';
import { masterDataAnswer } from '../masterDataAnswer';
import { readPackings } from '../packingMasterData';
import type { WebService } from '../webservice';

/** An answer with records in the form of the back-end. */
type Answer = Promise<MasterDataAnswer>;
type OfBranch = MasterDataParameters & { branch?: string };
type OfBranches = MasterDataParameters & { branchNos?: OneOrMore<string> };

/**
 * Requests a list of master data. Values that are not set are not sent.
 *
 * @param findContent returns the list in the answer
 */
async function read<T>(
  client: WebServiceClient,
  operation: RequestDescription,
  reqdata: HostRecord,
  findContent: (answer: ServerAnswer) => T = ({ Result }) => Result,
) {
  // Only the top level is cleaned. A nested object is truthy even when it is empty, so `Filter:
  // {}` is still sent, and unset values inside it have to be removed by the caller beforehand.
  const answer = await client.request(operation, { Reqdata: keep(isTruthy, reqdata) });
  return masterDataAnswer(answer, findContent(answer));
}

/**
 * Maps names of the back-end to fields of the addressee: a `vehicleNo` of '12' is sent as
 * `VehicleId: '12'`. The last three are written out because their names differ by more than
 * `hostFields` is given.
 */
const stockLocationFields = {
  ...hostFields<ComObject>('comId', 'deviceId', 'subcontractor', 'branch', 'label'),
  VehicleId: 'vehicleNo',
  DriverId: 'driverNo',
  Tour: 'tourNo',
} as const;

/**
 * Operations for master data, such as vehicles, drivers and branches. If they get the time of the last request, the
 * answer is empty unless something has changed since then.
 */
export const masterData = {
  getPackingMasterData(lastRequestTime?: DateTime, branch?: string): Answer {
    const Reqdata = { LastRequestTime: lastRequestTime, Branch: branch };
    return read(this.client, api.MasterData.GetQorPackingMasterData, Reqdata, ({ Result }) =>
      readPackings(Result),
    );
  },

  getDriverMasterData(
    options: OfBranch & { types?: OneOrMore<string>; onlyActivated?: boolean } = {},
  ): Answer {
    const settings = this.mdSettings.getGroup('core.masterData');
    // Types from the caller replace those in the settings; the two are not merged. An empty list
    // from the caller is truthy and therefore also replaces them.
    const types = listOf(options.types || settings.requestDriverMasterDataByTypes || []);
    // The branch is used only if the settings ask for it. An empty list of types is sent if the
    // caller gave it, but dropped if it comes from the settings, where the length 0 makes the
    // value falsy. `OnlyActivated` can be switched on by either side, so a caller's false does not
    // override the setting.
    const Filter = keep(isTruthy, {
      Branch: settings.requestDriverMasterDataByBranch && options.branch,
      Types: (options.types || types.length) && types,
      OnlyActivated: options.onlyActivated || settings.requestDriverMasterDataActivated,
    });
    const Reqdata = { Filter, LastRequestTime: options.lastRequestTime };
    return read(
      this.client,
      api.MasterData.GetDriverMasterData,
      Reqdata,
      ({ Result }) => Result?.DriverMasterDataList,
    );
  },

  getSubcontractorMasterData({ branch, lastRequestTime }: OfBranch = {}): Answer {
    const byBranch = this.mdSettings.getSettings('core.masterData.requestSubcontractorMasterDataByBranch');
    // Without the setting, the caller's branch is ignored and the filter is empty.
    const Filter = keep(isTruthy, { Branch: byBranch && branch });
    return read(this.client, api.MasterData.GetSubcontractors, { Filter, LastRequestTime: lastRequestTime });
  },

  getUserMasterData({ lastRequestTime }: MasterDataParameters = {}): Answer {
    return read(this.client, api.MasterData.GetUsers, { LastRequestTime: lastRequestTime });
  },

  getBranchesMasterData({ branchNos, lastRequestTime }: OfBranches = {}): Answer {
    const Reqdata = { BranchNos: listOf(branchNos), LastRequestTime: lastRequestTime };
    return read(this.client, api.MasterData.GetBranches, Reqdata);
  },

  getContactsMasterData({
    branchNo,
    lastRequestTime,
  }: MasterDataParameters & { branchNo?: string } = {}): Answer {
    const Reqdata = { BranchNo: branchNo, LastRequestTime: lastRequestTime };
    return read(this.client, api.MasterData.GetContacts, Reqdata);
  },

  getStoragePointsMasterData({ branchNos, lastRequestTime }: OfBranches = {}): Answer {
    // The same list of branches is called `BranchFilter` here, but `BranchNos` in the request for
    // branches.
    const Reqdata = { BranchFilter: listOf(branchNos), LastRequestTime: lastRequestTime };
    return read(this.client, api.MasterData.GetStoragePoints, Reqdata);
  },

  getVehicleMasterData(
    options: MasterDataParameters & {
      no?: string;
      branchNoList?: string[];
      includeFleets?: boolean;
      includeSubcontractor?: boolean;
      group?: string;
      onlyActivated?: boolean;
    } = {},
  ): Answer {
    // `No` is sent even when it is empty. The list of branches needs `isNotEmpty`, since an empty
    // array would pass `isTruthy`. Unlike in the other requests here, the time of the last request
    // belongs inside the filter.
    const Filter = {
      No: options.no || '',
      ...keep(isNotEmpty, { BranchNoList: options.branchNoList }),
      ...keep(isTruthy, {
        IncludeFleets: options.includeFleets,
        IncludeSubcontractor: options.includeSubcontractor,
        Group: options.group,
        OnlyActivated: options.onlyActivated,
        LastRequestTime: options.lastRequestTime,
      }),
    };
    // These zeros and empty values reach the back-end because `read` does not look into nested
    // objects.
    const LimitOptions = { FirstRow: 0, LastRow: 0, SortColumn: '', SortDesc: false };
    return read(
      this.client,
      api.MasterData.GetVehicleMasterData,
      { LimitOptions, Filter },
      ({ Result }) => Result?.VehicleMasterDataList,
    );
  },

  getVehicleTypeMasterData(): Answer {
    return read(this.client, api.MasterData.GetVehicleTypeMasterData, {});
  },

  async getDddDriverEventMasterData(): Answer {
    const answer = await this.client.request(api.MasterData.GetDddDriverEventMasterData);
    return masterDataAnswer(answer, answer.Result);
  },

  async setDriverLanguage(driverNo: string, language: string): Promise<void> {
    const Reqdata = { DriverNo: driverNo, Language: language };
    await this.client.request(api.MasterData.SetDriverLanguage, { Reqdata });
  },

  /** Returns null if the back-end has no stock location for the addressee. */
  async getStockLocationMasterData(comObj: ComObject): Promise<MasterDataAnswer | null> {
    // Renaming comes first; then fields that the addressee does not have are removed, so that only
    // known ones are sent.
    const Reqdata = { ComObject: keep(isTruthy, toHost(comObj, stockLocationFields)) };
    const answer = await this.client.request(api.MasterData.GetStockLocationProperties, { Reqdata });
    // Null tells a missing stock location apart from an answer with content, so callers have to
    // check for it.
    return answer.Result ? masterDataAnswer(answer, answer.Result) : null;
  },

  /** Returns templates of orders or tours. */
  getRepOrdersMasterData(
    options: {
      recType?: string;
      reducedInfo?: boolean;
      skipDeviceUserRestrictions?: boolean;
      userName?: string;
      branch?: string;
    } = {},
    interfaceOptions: { interface?: string } = {},
  ): Answer {
    // Both services offer the operation under the same name, so only the service is chosen; any
    // other interface, or none, leads to `OrderData`.
    const service =
      interfaceOptions.interface === 'OrderManagementProcessing'
        ? api.OrderManagementProcessing
        : api.OrderData;
    const Fields = {
      ActiveOnly: true,
      ...keep(isTruthy, { RegisteredUserName: options.userName, Branch: options.branch }),
    };
    // `read` removes the two flags if they are false or not set. `SearchElements` stays in any
    // case, with at least `ActiveOnly: true`.
    const Reqdata = {
      RecType: options.recType || 'ORDER_TEMPLATE',
      SearchElements: { Fields },
      ReducedInformation: options.reducedInfo,
      SkipDeviceUserRestrictions: options.skipDeviceUserRestrictions,
    };
    // The list may be in `Result` or in `Response`. `Response` is used only if `Result` is null or
    // undefined, and if both are, the content is undefined.
    return read(
      this.client,
      service.GetRepOrders,
      Reqdata,
      ({ Result, Response }) => (Result ?? Response)?.RepOrders,
    );
  },
} satisfies ThisType<WebService>;
