/*
 * Builds requests about loading units, miscellaneous items and packing accounts, and turns the
 * answers into objects of the app. Most operations follow one path: optional values are dropped,
 * the client sends the request, and `mapAll` creates an object of the given class for the records
 * through the shared object mapper. The two master data operations also wrap their content with
 * `masterDataAnswer`, which gets the whole answer as well. Loading unit master data is the
 * exception that stays unmapped.
 */
import type { MasterDataAnswer, MasterDataParameters } from '../../../contracts/masterDataRequests';
import { type DateTime, moment } from '../../../core/date';
import { isTruthy, keep } from '../../../core/fields';
import { ItemManagementTransaction } from '../../data/itemManagementTransaction';
import { LoadingUnit } from '../../data/loadingUnit';
import { MiscItem } from '../../data/miscItem';
import { PackingAccountTransactionHost } from '../../data/packingAccountTransactionHost';
import { api } from '../api';
import type { ServerAnswer } from '../client';
import { mapAll } from '../mapAll';
import { masterDataAnswer } from '../masterDataAnswer';
import type { WebService } from '../webservice';

export interface MiscItemFilter {
  branchFilter?: string[];
  typeFilter?: string[];
  includeDeleted?: boolean;
  includeInactive?: boolean;
}

/** Operations for loading units, packings and other items that branches and drivers hand over to each other. */
export const items = {
  /** Returns the loading units in the form of the back-end. */
  async getLoadingUnitMasterData({ lastRequestTime }: MasterDataParameters = {}): Promise<MasterDataAnswer> {
    // Without a time the request data is an empty object, so the request carries no limit to
    // recent changes.
    const Reqdata = keep(isTruthy, { LastRequestTime: lastRequestTime });
    const answer = await this.client.request(api.LoadingUnit.GetMasterData, { Reqdata });
    return masterDataAnswer(answer, answer.Result);
  },

  async getLoadingUnitsByBranches(
    branches?: readonly string[],
    lastRequestTime?: DateTime | string,
    includeDeleted?: boolean,
    onlyAvailable?: boolean,
  ): Promise<LoadingUnit[]> {
    // Flags that are false are left out rather than sent as false. An empty list of branches is
    // truthy, however, and is sent, which is not the same request as one without `Branches`.
    const Reqdata = keep(isTruthy, {
      Branches: branches,
      LastRequestTime: lastRequestTime,
      IncludeDeleted: includeDeleted,
      OnlyAvailable: onlyAvailable,
    });
    const { Result } = await this.client.request(api.LoadingUnit.GetLoadingUnitByBranches, { Reqdata });
    return mapAll(Result, LoadingUnit, 'loadingUnit', this.objectMapper);
  },

  async getLoadingUnitsByStatusValue(
    checkpoint?: string | null,
    branchNos?: readonly string[],
    types?: readonly string[],
    period?: { from: DateTime | string; to: DateTime | string } | null,
    statusValues?: readonly string[],
  ): Promise<LoadingUnit[]> {
    // Built once, so that all status values of a request carry the same time. An empty checkpoint
    // falls back to the default just as null does, because of `||`.
    const status = { DateTime: moment(), Checkpoint: checkpoint || 'INVENTORY_HUB' };
    // This operation takes its data as `ReqData`, not `Reqdata` as the others here do; the
    // spelling is part of the request. Each status value becomes an object: 'A' is sent as {
    // DateTime, Checkpoint, Value: 'A' }.
    const ReqData = keep(isTruthy, {
      BranchNos: branchNos,
      LoadingUnitTypes: types,
      Period: period && { From: period.from, To: period.to },
      StatusValues: statusValues?.map((Value) => ({ ...status, Value })),
    });
    const { Result } = await this.client.request(api.LoadingUnit.GetLoadingUnitsByStatusValue, { ReqData });
    return mapAll(Result, LoadingUnit, 'loadingUnit', this.objectMapper);
  },

  async getMiscItemMasterData(
    { branchFilter, typeFilter, includeDeleted = false, includeInactive = false }: MiscItemFilter = {},
    lastRequestTime?: DateTime,
  ): Promise<MasterDataAnswer<MiscItem[]>> {
    // The two flags stand outside `keep`, so false is sent explicitly. Only the filters and the
    // time are optional in the request.
    const Reqdata = {
      IncludeDeleted: includeDeleted,
      IncludeInactive: includeInactive,
      ...keep(isTruthy, {
        BranchFilter: branchFilter,
        TypeFilter: typeFilter,
        LastRequestTime: lastRequestTime,
      }),
    };
    const answer = await this.client.request(api.MasterData.GetMiscItems, { Reqdata });
    return masterDataAnswer(answer, mapAll(answer.Result, MiscItem, 'miscItem', this.objectMapper));
  },

  async getPackingAccountTransactionsFromDevice(
    from: DateTime,
    to: DateTime,
    deviceNo: string,
  ): Promise<PackingAccountTransactionHost[]> {
    const Reqdata = { DeviceNo: deviceNo, FromTime: from, ToTime: to };
    const operation = api.PackingAccount.GetTransactionsDoneByDevice;
    return this.readPackingAccountTransactions(await this.client.request(operation, { Reqdata }));
  },

  /** @param filter in the form of the back-end */
  async getPackingAccountTransactions(filter: object): Promise<PackingAccountTransactionHost[]> {
    // The filter goes out unchanged: nothing is renamed, and empty values are not removed, so the
    // caller has to supply exactly what is to be sent.
    const operation = api.PackingAccount.GetTransactions;
    return this.readPackingAccountTransactions(await this.client.request(operation, { Reqdata: filter }));
  },

  // Shared by both queries for packing accounts, so their records are mapped alike. The list is
  // read from `Response`, not from `Result` as for loading units, and a missing `Response` is
  // passed on as an undefined list instead of throwing here.
  readPackingAccountTransactions({ Response }: ServerAnswer): PackingAccountTransactionHost[] {
    return mapAll(
      Response?.Transactions,
      PackingAccountTransactionHost,
      'packingAccountTransactionHost',
      this.objectMapper,
    );
  },

  /** Returns the last move of each item that the driver has. */
  async getItemTransactions(driverNo: string): Promise<ItemManagementTransaction[]> {
    // The operation takes a list of drivers, so the single number is wrapped.
    const Reqdata = { DriverNos: [driverNo] };
    const { Response } = await this.client.request(api.ItemManagement.GetItems, { Reqdata });
    return mapAll(Response?.Items, ItemManagementTransaction, 'itemManagementTransaction', this.objectMapper);
  },
} satisfies ThisType<WebService>;
