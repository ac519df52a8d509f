import type { MasterDataAnswer } from '../../../contracts/masterDataRequests';
import type { DateTime } from '../../../core/date';
import { isNotEmpty, isTruthy, keep } from '../../../core/fields';
import type { HostRecord } from '../../../core/objectSerializer';
import { listOf, type OneOrMore } from '../../../core/oneOrMore';
import { AddressData } from '../../data/addressData';
import { Customer } from '../../data/customer';
import { GeoFence } from '../../data/geoFence';
import { api } from '../api';
import { mapAll } from '../mapAll';
import { masterDataAnswer, serverTimeOf } from '../masterDataAnswer';
import type { WebService } from '../webservice';

/** A time. Texts are in ISO 8601 format. */
type Time = DateTime | string;
type Times = readonly (Time | null | undefined)[];

export interface CustomerSearch {
  type?: string;
  name1?: string;
  latitude?: number;
  longitude?: number;
  radius?: number;
  maxResults?: number;
  includeGeofence?: boolean;
}

/**
 * Returns a search in the form of the back-end. The result is empty if the type of the search is unknown, or if a
 * search by radius has no position.
 */
function hostSearch({ type: Type, name1, latitude, longitude, ...search }: CustomerSearch): HostRecord {
  const IncludeGeoFence = search.includeGeofence ?? false;
  const common = { Type, MaxResults: search.maxResults, IncludeGeoFence };
  if (Type === 'ADDRESS_FILTER_EXACT' || Type === 'ADDRESS_FILTER_LIKE')
    return { AddressFilter: { Name1: name1 }, ...common };
  if (Type === 'RADIUS_SEARCH' && latitude && longitude) {
    const GeoCoordinate = { Latitude: latitude, Longitude: longitude };
    return { RadiusSearch: { GeoCoordinate, Radius: search.radius }, ...common };
  }
  return !Type && IncludeGeoFence ? { IncludeGeoFence } : {};
}

/** Makes one request for each key, all at the same time. Returns the answers by key. */
async function requestEach<T>(
  keys: readonly string[],
  request: (key: string, index: number) => Promise<T>,
): Promise<Record<string, T>> {
  const answers = await Promise.all(keys.map(request));
  const byKey: Record<string, T> = {};
  for (const [index, key] of keys.entries()) byKey[key] = answers[index];
  return byKey;
}

/** Operations for addresses and customers, and for anonymous master data. */
export const addresses = {
  /**
   * Returns the addresses by type, or all of them under "all" if no types are given.
   *
   * @param lastRequestTimes in the order of the types
   */
  requestAddressesByBranchAndType(
    branchNo?: string,
    types?: readonly string[] | null,
    lastRequestTimes?: Times,
  ): Promise<Record<string, { addresses: AddressData[]; requestTime: DateTime }>> {
    return requestEach(types?.length ? types : ['all'], async (type, index) => {
      const Reqdata = keep(isTruthy, {
        BranchNo: branchNo,
        AddressType: types?.length && type,
        LastRequestTime: lastRequestTimes?.[index],
      });
      const answer = await this.client.request(api.MasterData.GetAddressesByBranchAndType, { Reqdata });
      return {
        addresses: mapAll(answer.Result?.Adresses, AddressData, 'addressData', this.objectMapper),
        requestTime: serverTimeOf(answer),
      };
    });
  },

  /** Returns the geofences of the addresses that have one. */
  async getDepotAddressMasterData(
    branchNo?: string,
    addressTypes?: OneOrMore<string>,
    lastRequestTime?: Time,
  ): Promise<MasterDataAnswer<GeoFence[]>> {
    const types = listOf(addressTypes);
    const Reqdata = {
      ...keep(isTruthy, { BranchNo: branchNo }),
      ...(types.length === 1 ? { AddressType: types[0] } : keep(isNotEmpty, { AddressTypes: types })),
      ...keep(isTruthy, { LastRequestTime: lastRequestTime }),
    };
    const answer = await this.client.request(api.MasterData.GetAddressesByBranchAndType, { Reqdata });
    const found: { Geofence?: object; GeoFence?: object }[] = answer.Result?.Adresses ?? [];
    const fences = found.map(({ GeoFence, Geofence }) => (GeoFence ?? Geofence) as object).filter(isTruthy);
    return masterDataAnswer(answer, mapAll(fences, GeoFence, 'geoFence', this.objectMapper));
  },

  /** Returns the customers, sorted by name. */
  async getCustomerMasterData(
    branchNos?: readonly string[] | null,
    lastRequestTime?: Time,
    searches?: readonly CustomerSearch[] | null,
  ): Promise<{ customers: Customer[]; requestTime: DateTime }> {
    const Reqdata = {
      ...keep(isNotEmpty, { BranchNos: branchNos, SearchOptions: searches?.map(hostSearch) }),
      ...keep(isTruthy, { LastRequestTime: lastRequestTime }),
    };
    const answer = await this.client.request(api.MasterData.GetCustomerMasterData, { Reqdata });
    const customers = mapAll(answer.Result, Customer, 'customerMasterData', this.objectMapper);
    customers.sort((a, b) => Number(a.name1 > b.name1) - Number(a.name1 < b.name1));
    return { customers, requestTime: serverTimeOf(answer) };
  },

  /** Returns anonymous data, which only some companies have, by key. */
  getAnonymousMasterData(
    keys: readonly string[],
    lastRequestTimes?: Times,
  ): Promise<Record<string, { data: unknown; requestTime: DateTime }>> {
    return requestEach(keys, async (Key, index) => {
      const Reqdata = { Key, ...keep(isTruthy, { LastRequestTime: lastRequestTimes?.[index] }) };
      const answer = await this.client.request(api.MasterData.GetAnonymousMasterData, { Reqdata });
      const found = { data: null as unknown, requestTime: serverTimeOf(answer) };
      return this.objectMapper.map(answer.Result, found, `AnonymousMasterData.${Key}`);
    });
  },
} satisfies ThisType<WebService>;
