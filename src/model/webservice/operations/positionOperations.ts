import type { MasterDataAnswer } from '../../../contracts/masterDataRequests';
import { Address } from '../../data/address';
import { GeoFence } from '../../data/geoFence';
import { GeoPosition } from '../../data/geoPosition';
import type { Registration } from '../../data/registrationRecord';
import { api } from '../api';
import type { ServerAnswer } from '../client';
import { mapAll } from '../mapAll';
import { masterDataAnswer } from '../masterDataAnswer';
import { hostGeoposition } from '../requests/geoposition';
import { hostOrigin } from '../requests/hostOrigin';
import type { WebService } from '../webservice';

/**
 * A filter for geofences. The back-end combines the usage flags of each geofence with `bitMask`, and compares the
 * result with `compareValue`.
 */
export interface GeoFenceFilter {
  bitMask?: number;
  bitOperator?: string;
  operator?: string;
  compareValue?: number;
}

const hostCoordinate = (position?: GeoPosition | null) => ({
  Longitude: position?.coord?.longitude || 0,
  Latitude: position?.coord?.latitude || 0,
});

/**
 * Operations for the positions of vehicles and Wi-Fi access points, for geofences, and for the address at a position.
 */
export const positions = {
  /**
   * Returns the vehicles near a position.
   *
   * @param radius in metres
   * @param maxAge greatest age of a vehicle's own position, in minutes
   * @param group such as "TRAILER"; missing: all vehicles
   */
  async getVehiclesInProximity(
    position: GeoPosition | null | undefined,
    radius: number,
    maxAge: number,
    group?: string,
  ): Promise<{ VehicleNo: string }[]> {
    if (this._trainingMode) return [];
    const Reqdata = {
      Latitude: position?.coord.latitude || 0,
      Longitude: position?.coord.longitude || 0,
      Radius: radius,
      MaxAgeOfGeoPositionMin: maxAge,
      VehicleTypeGroup: group,
    };
    const { Response } = await this.client.request(api.GeoData.VehiclesInProximity, { Reqdata });
    return Response?.VehiclesInProximity ?? [];
  },

  /** Returns the position of a Wi-Fi access point, or null if no device has reported it yet. */
  async getGeoPositionByAccessPoint(macAddress: string): Promise<GeoPosition | null> {
    const Reqdata = { MacAddress: macAddress };
    const { Result } = await this.client.request(api.GeoData.GetAccessPointGeoPosition, { Reqdata });
    if (!Result?.Latitude || !Result.Longitude) return null;
    const position = new GeoPosition();
    position.coord.latitude = Result.Latitude;
    position.coord.longitude = Result.Longitude;
    return position;
  },

  async setAccessPointGeoPosition(macAddress: string, { coord, quality }: GeoPosition): Promise<void> {
    const Reqdata = {
      MacAddress: macAddress,
      Latitude: coord.latitude,
      Longitude: coord.longitude,
      DateTime: coord.datetime,
      Accuracy: quality.accuracyInMeters,
    };
    await this.client.request(api.GeoData.SetAccessPointGeoPosition, { Reqdata });
  },

  /** @param registration the one that was valid when the track was recorded */
  async setGeoTrack(track: readonly GeoPosition[], registration: Registration): Promise<void> {
    const Reqdata = {
      Origin: hostOrigin(registration, this._getRequestContext()),
      GeoPositionList: track.map(hostGeoposition),
    };
    await this.client.request(api.GeoData.SetGeoPosition, { Reqdata });
  },

  async getVehicleGeofenceMasterData(
    vehicleNo: string,
    filter?: GeoFenceFilter | null,
  ): Promise<MasterDataAnswer<GeoFence[]>> {
    const UsageFlagsFilter = filter && {
      Bitmask: filter.bitMask || 1,
      BitOperator: filter.bitOperator || 'BIT_AND',
      Operator: filter.operator || 'EQUALS_OR_ASSIGN',
      Value: filter.compareValue || 1,
    };
    const Reqdata = { VehicleNo: vehicleNo, ...(UsageFlagsFilter && { UsageFlagsFilter }) };
    return this.readGeoFences(await this.client.request(api.GeoData.GetGeoFencesByVehicleNo, { Reqdata }));
  },

  async getGeoFencesByGeoCoordinate(position?: GeoPosition | null): Promise<MasterDataAnswer<GeoFence[]>> {
    const Reqdata = { GeoCoordinate: hostCoordinate(position) };
    return this.readGeoFences(
      await this.client.request(api.GeoData.GetGeoFencesByGeoCoordinate, { Reqdata }),
    );
  },

  readGeoFences(answer: ServerAnswer): MasterDataAnswer<GeoFence[]> {
    return masterDataAnswer(
      answer,
      mapAll(answer.Result?.GeoFences, GeoFence, 'geoFence', this.objectMapper),
    );
  },

  /** Returns the address at a position, or null if there is none. */
  async requestLocalAddressFromGeoCoordinate(position: GeoPosition): Promise<Address | null> {
    const Reqdata = { Coordinate: hostCoordinate(position) };
    const { Response } = await this.client.request(api.GeoData.GeoCodingFindReverse, { Reqdata });
    return Response?.Address ? this.objectMapper.map(Response.Address, new Address(), 'address') : null;
  },
} satisfies ThisType<WebService>;
