import { ignoreError } from '../../core/ignoreError';
import { fromJSONObject, parseOr } from '../../core/json';
import { evaluateSetting } from '../../core/settingsExpression';
import { GeoFence } from '../data/geoFence';
import type { GeoPosition } from '../data/geoPosition';
import { depotKind, type GeoFenceKind, vehicleKind } from '../geofences/geoFenceKinds';
import type { Model } from '../model';
import { OnlineTaskCategory } from '../sending/onlineTaskCategory';
import type { GeoFenceFilter } from '../webservice/operations/positions';

/** As it is repeated until it succeeds. */
interface GeoFenceRequest {
  /** Empty: all branches. */
  branchId?: string;
  addressTypes?: string[];
  vehicleNo?: string;
  bitMaskObject?: GeoFenceFilter;
}

/** Those of the last answer, for the time without network. */
interface StoredGeoFences {
  /** The branch or the vehicle that they belong to. Earlier versions kept one geofence alone, and did not tell. */
  owner?: string;
  geoFences: GeoFence[];
}

interface PlaceSource {
  storedAs: string;
  category: OnlineTaskCategory;
  /** For whom geofences are asked; null while there is nobody. */
  getOwner(model: Model): string | null;
  getRequest(model: Model, owner: string): GeoFenceRequest;
  fetch(model: Model, request: GeoFenceRequest): Promise<GeoFence[]>;
  kind: GeoFenceKind;
}

const settingsOf = <Place extends 'depot' | 'vehicle'>({ mdSettings }: Model, place: Place) =>
  mdSettings.getGroup('core.geoFencing')[`${place}Geofence`];

const places: Record<'depot' | 'vehicle', PlaceSource> = {
  depot: {
    storedAs: 'depotGeofence',
    category: OnlineTaskCategory.CATEGORY_DEPOT_GEOFENCE,
    getOwner: (model) =>
      settingsOf(model, 'depot').geofenceForallBranches ? '' : model.registration.getBranch() || null,
    getRequest: (model, branchId) => ({ branchId, addressTypes: settingsOf(model, 'depot').addressTypes }),
    fetch: (model, { branchId = '', addressTypes = [] }) =>
      model.getDepotGeoFenceData(branchId, addressTypes),
    kind: depotKind,
  },
  vehicle: {
    storedAs: 'vehicleGeofence',
    category: OnlineTaskCategory.CATEGORY_VEHICLE_GEOFENCE,
    getOwner: (model) => model.registration.getVehicleNo() || null,
    getRequest: (model, vehicleNo) => ({ vehicleNo, bitMaskObject: model._getGeoFenceFilter() }),
    fetch: (model, { vehicleNo = '', bitMaskObject }) =>
      model.getVehicleGeofenceMasterData(vehicleNo, bitMaskObject),
    kind: vehicleKind,
  },
};

/** Of depots and of the vehicle the back-end knows the geofences. */
export const placeGeofences = {
  /** The back-end has others now. */
  checkForGeofenceUpdate(): void {
    this.updateDepotGeoFencing().catch(ignoreError);
    this.updateVehicleGeoFencing().catch(ignoreError);
  },

  updateDepotGeoFencing(): Promise<void> {
    return this._updatePlaces('depot');
  },

  updateVehicleGeoFencing(): Promise<void> {
    return this._updatePlaces('vehicle');
  },

  /** @param branch empty: those of all branches */
  async getDepotGeoFenceData(branch: string, addressTypes: string[]): Promise<GeoFence[]> {
    return (await this.webService.getDepotAddressMasterData(branch, addressTypes)).content ?? [];
  },

  async getVehicleGeofenceMasterData(vehicleNo: string, filter?: GeoFenceFilter): Promise<GeoFence[]> {
    return (await this.webService.getVehicleGeofenceMasterData(vehicleNo, filter)).content ?? [];
  },

  async getGeoFencesByGeoCoordinate(position?: GeoPosition | null): Promise<GeoFence[]> {
    return (await this.webService.getGeoFencesByGeoCoordinate(position)).content ?? [];
  },

  /** A network that does not answer takes its time to say so: until then, those of the last answer are watched. */
  async _updatePlaces(place: keyof typeof places): Promise<void> {
    const { category, storedAs, kind, getOwner, getRequest } = places[place];
    const isOn = settingsOf(this, place).enableGeofence;
    const owner = getOwner(this);
    if (isOn && owner === null) return;
    const { geoFenceMonitor } = this;
    const stored = parseOr<Partial<StoredGeoFences> | null>(await this.loadPersistantData(storedAs), null);
    const isOfAnother = stored?.owner !== undefined && stored.owner !== owner;
    if (!isOn || isOfAnother) {
      geoFenceMonitor.replacePlaces(kind, []);
      if (stored) await this.deletePersistantData(storedAs);
    } else if (stored && geoFenceMonitor._ofKind(kind).length === 0) {
      const known = stored.geoFences ?? [stored];
      geoFenceMonitor.replacePlaces(
        kind,
        known.map((geoFence) => fromJSONObject(geoFence, GeoFence)),
      );
    }
    if (!isOn) return;
    const request = getRequest(this, owner!);
    const attempt = () => this._fetchPlaces(place, request);
    await this._tryUntilDone(category, request, attempt, { replace: true, isNews: true });
  },

  async _fetchPlaces(place: keyof typeof places, request: GeoFenceRequest): Promise<void> {
    const { storedAs, fetch, getOwner, kind } = places[place];
    const owner = request.branchId ?? request.vehicleNo;
    const geoFences = await fetch(this, request);
    // Another branch or vehicle may have been registered in the meantime.
    if (geoFences.length === 0 || owner !== getOwner(this)) return;
    this.geoFenceMonitor.replacePlaces(kind, geoFences);
    const stored: StoredGeoFences = { owner, geoFences };
    await this.savePersistantData(storedAs, JSON.stringify(stored));
  },

  _getGeoFenceFilter(): GeoFenceFilter | undefined {
    const text = settingsOf(this, 'vehicle').bitMaskForRequest;
    const reader = {
      tags: 'application',
      module: 'model/model',
      functionName: 'updateVehicleGeoFencing',
      setting: 'bitMaskForRequest',
    };
    return text ? evaluateSetting(text, { self: this }, reader, {}) : undefined;
  },
} satisfies ThisType<Model>;
