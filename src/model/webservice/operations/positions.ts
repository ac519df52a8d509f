import { GeoPosition } from '../../data/geoPosition';
import { api } from '../api';
import type { WebService } from '../webservice';

/** Where vehicles and access points are. */
export const positions = {
  /**
   * @param radius metres around the position
   * @param maxAge minutes since the vehicle has told its own position
   * @param group such as "TRAILER"; every vehicle without it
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

  /** Gives null when nobody has reported it yet. */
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
} satisfies ThisType<WebService>;
