import { Model } from '../../contracts/model';
import { Container, Inject, Service } from '../../core/dependencyInjection';
import { ignoreError } from '../../core/ignoreError';
import { fromJSONObject, parseOr } from '../../core/json';
import { evaluateSetting } from '../../core/settingsExpression';
import { MdSettings } from '../../masterData/mdSettings';
import { GeoFence } from '../data/geoFence';
import type { GeoPosition } from '../data/geoPosition';
import { OnlineTaskCategory } from '../onlineTaskCategory';
import { Registration } from '../registration/registration';
import { OnlineTasks } from '../sending/onlineTasks';
import { StoredTexts } from '../storedTexts';
import { TrainingState } from '../trainingState';
import type { GeoFenceFilter } from '../webservice/operations/positionOperations';
import { WebService } from '../webservice/webservice';
import { depotKind, type GeoFenceKind, vehicleKind } from './geoFenceKinds';
import { GeoFenceMonitor } from './geoFenceMonitor';

/** The parameters of a request for geofences. They are stored, because the request is repeated until it succeeds. */
interface GeoFenceRequest {
  /** Empty for all branches. */
  branchId?: string;
  addressTypes?: string[];
  vehicleNo?: string;
  bitMaskObject?: GeoFenceFilter;
}

/** The geofences of the last answer. They are stored for times without a network. */
interface StoredGeoFences {
  /**
   * The branch or the vehicle to which the geofences belong. Missing if an earlier version of the app has stored a
   * single geofence.
   */
  owner?: string;
  geoFences: GeoFence[];
}

type Place = 'depot' | 'vehicle';

interface PlaceSource {
  storedAs: string;
  category: OnlineTaskCategory;
  /** Returns the branch or vehicle whose geofences are requested, or null if none is registered. */
  getOwner(): string | null;
  getRequest(owner: string): GeoFenceRequest;
  fetch(request: GeoFenceRequest): Promise<GeoFence[]>;
  kind: GeoFenceKind;
}

/** Requests the geofences of depots and of the vehicle from the back-end, and passes them to the monitor. */
@Service()
export class PlaceGeofences {
  @Inject(() => MdSettings) private readonly mdSettings!: MdSettings;
  @Inject(() => Registration) private readonly registration!: Registration;
  @Inject(() => TrainingState) private readonly trainingState!: TrainingState;
  @Inject(() => WebService) private readonly webService!: WebService;
  @Inject(() => GeoFenceMonitor) private readonly geoFenceMonitor!: GeoFenceMonitor;
  @Inject(() => StoredTexts) private readonly texts!: StoredTexts;
  @Inject(() => OnlineTasks) private readonly onlineTasks!: OnlineTasks;

  private readonly places: Record<Place, PlaceSource> = {
    depot: {
      storedAs: 'depotGeofence',
      category: OnlineTaskCategory.CATEGORY_DEPOT_GEOFENCE,
      getOwner: () =>
        this.settingsOf('depot').geofenceForallBranches ? '' : this.registration.getBranch() || null,
      getRequest: (branchId) => ({ branchId, addressTypes: this.settingsOf('depot').addressTypes }),
      fetch: ({ branchId = '', addressTypes = [] }) => this.getDepotGeoFenceData(branchId, addressTypes),
      kind: depotKind,
    },
    vehicle: {
      storedAs: 'vehicleGeofence',
      category: OnlineTaskCategory.CATEGORY_VEHICLE_GEOFENCE,
      getOwner: () => this.registration.getVehicleNo() || null,
      getRequest: (vehicleNo) => ({ vehicleNo, bitMaskObject: this.getGeoFenceFilter() }),
      fetch: ({ vehicleNo = '', bitMaskObject }) =>
        this.getVehicleGeofenceMasterData(vehicleNo, bitMaskObject),
      kind: vehicleKind,
    },
  };

  constructor() {
    Container.fillInjectionsOf(this);
    this.trainingState.practiceEndedEvent.add(() => this.checkForGeofenceUpdate());
  }

  /** Requests the geofences again, because they may have changed. */
  checkForGeofenceUpdate(): void {
    this.updateDepotGeoFencing().catch(ignoreError);
    this.updateVehicleGeoFencing().catch(ignoreError);
  }

  /** Requests the geofences of the depots from the back-end. */
  updateDepotGeoFencing(): Promise<void> {
    return this.updatePlaces('depot');
  }

  /** Requests the geofences of the vehicle from the back-end. */
  updateVehicleGeoFencing(): Promise<void> {
    return this.updatePlaces('vehicle');
  }

  /** @param branch empty for the depots of all branches */
  async getDepotGeoFenceData(branch: string, addressTypes: string[]): Promise<GeoFence[]> {
    return (await this.webService.getDepotAddressMasterData(branch, addressTypes)).content ?? [];
  }

  async getVehicleGeofenceMasterData(vehicleNo: string, filter?: GeoFenceFilter): Promise<GeoFence[]> {
    return (await this.webService.getVehicleGeofenceMasterData(vehicleNo, filter)).content ?? [];
  }

  async getGeoFencesByGeoCoordinate(position?: GeoPosition | null): Promise<GeoFence[]> {
    return (await this.webService.getGeoFencesByGeoCoordinate(position)).content ?? [];
  }

  /**
   * Requests new geofences. Until they arrive, the geofences of the last answer are watched, because a request without
   * an answer only fails after a long time.
   */
  private async updatePlaces(place: Place): Promise<void> {
    const { category, storedAs, kind, getOwner, getRequest } = this.places[place];
    const isOn = this.settingsOf(place).enableGeofence;
    const owner = getOwner();
    if (isOn && owner === null) return;
    const { geoFenceMonitor } = this;
    const stored = parseOr<Partial<StoredGeoFences> | null>(await this.texts.load(storedAs), null);
    const isOfAnother = stored?.owner !== undefined && stored.owner !== owner;
    if (!isOn || isOfAnother) {
      geoFenceMonitor.replacePlaces(kind, []);
      if (stored) await this.texts.save(storedAs, null);
    } else if (stored && geoFenceMonitor._ofKind(kind).length === 0) {
      const known = stored.geoFences ?? [stored];
      geoFenceMonitor.replacePlaces(
        kind,
        known.map((geoFence) => fromJSONObject(geoFence, GeoFence)),
      );
    }
    if (!isOn) return;
    const request = getRequest(owner!);
    const attempt = () => this.fetchPlaces(place, request);
    await this.onlineTasks.tryUntilDone(category, request, attempt, { replace: true, hasNewData: true });
  }

  async fetchPlaces(place: Place, request: GeoFenceRequest): Promise<void> {
    const { storedAs, fetch, getOwner, kind } = this.places[place];
    const owner = request.branchId ?? request.vehicleNo;
    const geoFences = await fetch(request);
    // Another branch or vehicle may have been registered in the meantime.
    if (geoFences.length === 0 || owner !== getOwner()) return;
    this.geoFenceMonitor.replacePlaces(kind, geoFences);
    const stored: StoredGeoFences = { owner, geoFences };
    await this.texts.save(storedAs, JSON.stringify(stored));
  }

  private settingsOf<P extends Place>(place: P) {
    return this.mdSettings.getGroup('core.geoFencing')[`${place}Geofence`];
  }

  private getGeoFenceFilter(): GeoFenceFilter | undefined {
    const text = this.settingsOf('vehicle').bitMaskForRequest;
    const reader = {
      tags: 'application',
      module: 'model/model',
      functionName: 'updateVehicleGeoFencing',
      setting: 'bitMaskForRequest',
    };
    return text ? evaluateSetting(text, { self: Container.get(Model) }, reader, {}) : undefined;
  }
}
