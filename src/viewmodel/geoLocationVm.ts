import { type Observable, observable } from 'knockout';
import { Container, Inject } from '../core/dependencyInjection';
import { FirstPage } from '../core/firstPage';
import { ignoreError } from '../core/ignoreError';
import { Device } from '../device/device';
import { Navigation } from '../device/navigation';
import { MdSettings } from '../masterData/mdSettings';
import type { Address } from '../model/data/address';
import type { GeoPosition } from '../model/data/geoPosition';
import { Model } from '../model/model';
import { GeoModule } from '../model/positions/geoModule';
import { type ObservablesOf, updateObservables } from './base/observables';
import { type Subscriber, subscribe } from './base/subscriptions';

const stateFacts = {
  /** Whether positions are watched. */
  active: (geoModule: GeoModule) => geoModule.isActive(),
  /** The state of the last position: 0 if it can be trusted. */
  state: (geoModule: GeoModule) => geoModule.getState(),
  apiMode: (geoModule: GeoModule) => geoModule.getApiMode(),
};

const providerFacts = {
  providerAvailable: (geoModule: GeoModule) => geoModule.getGpsProviderStatus(),
  providerEnabled: (geoModule: GeoModule) => geoModule.getGpsEnabledStatus(),
  providerActivity: (geoModule: GeoModule) => geoModule.getGpsActivityStatus(),
  /** The time in milliseconds, or a negative number if it is unknown. */
  providerTimeToFirstFix: (geoModule: GeoModule) => geoModule.getGpsTimeToFirstFix(),
};

const settingsFacts = {
  navigationAvailable: (mdSettings: MdSettings) => !!mdSettings.getSettings('core.navigation.api'),
};

type Facts = typeof stateFacts & typeof providerFacts & typeof settingsFacts;

/** Information of the back-end about the route to a stop. */
interface RouteInfo {
  provider?: unknown;
  routeReference?: unknown;
}

function toTarget(address: Address, addInfo?: RouteInfo) {
  const { name1, name2, name3, street, streetNumber, postcode, city, country, latitude, longitude } = address;
  return {
    name: [name1, name2, name3].filter(Boolean).join(' '),
    street,
    houseNo: streetNumber,
    postcode,
    city,
    countryCode: country,
    ...(latitude && longitude && { latitude, longitude }),
    ...(addInfo && {
      addInfoProvider: addInfo.provider,
      addInfoRouteReference: addInfo.routeReference,
    }),
  };
}

export interface GeoLocationVm extends ObservablesOf<Facts> {}

/** The position of the vehicle, and navigation. */
export class GeoLocationVm {
  @Inject(() => Device) private readonly device!: Device;
  @Inject(() => GeoModule) private readonly geoModule!: GeoModule;
  @Inject(() => MdSettings) private readonly mdSettings!: MdSettings;
  @Inject(() => Model) private readonly model!: Model;
  @Inject(() => Navigation) private readonly navigation!: Navigation;

  readonly position: Observable<GeoPosition>;

  constructor(baseVm: Subscriber) {
    Container.fillInjectionsOf(this);
    const { geoModule, mdSettings } = this;
    const showState = () => updateObservables(this, stateFacts, geoModule);
    const showProvider = () => updateObservables(this, providerFacts, geoModule);
    const showSettings = () => updateObservables(this, settingsFacts, mdSettings);
    for (const showFacts of [showState, showProvider, showSettings]) showFacts();
    this.position = observable(geoModule.lastPosition());

    subscribe(baseVm, geoModule.addStateListener, geoModule.removeStateListener, showState);
    subscribe(baseVm, geoModule.addListener, geoModule.removeListener, (position) => this.position(position));
    const { addGpsProviderStatusListener, removeGpsProviderStatusListener } = geoModule;
    subscribe(baseVm, addGpsProviderStatusListener, removeGpsProviderStatusListener, showProvider);
    subscribe(baseVm, mdSettings.addListener, mdSettings.removeListener, showSettings);
  }

  /** Returns the present position of the vehicle, or null. */
  get currentPosition(): GeoModule['currentPosition'] {
    return (...options) => this.geoModule.currentPosition(...options);
  }

  /** Starts to watch positions for the whole app. Without the permission, the platform may provide none. */
  async activate(): Promise<void> {
    await this.device.requestAppPermissions(['location']).catch(ignoreError);
    Container.get(FirstPage).afterwards(async () => {
      // Waits for the tours, because the services that follow the vehicle start with them and need all positions.
      await this.model.toursToCome?.();
      this.geoModule.startWatch();
    });
  }

  deactivate(): void {
    this.geoModule.stopWatch();
  }

  /** Sends the track of the vehicle. */
  transmitTrack(): Promise<void> {
    return this.model.transmitGeoTrack();
  }

  /** Opens the navigation app, which guides the driver to the address if there is one. */
  startNavigation(address?: Address | null, addInfo?: RouteInfo): Promise<void> {
    const target = address ? toTarget(address, addInfo) : undefined;
    return this.navigation.startNavigation(target, this.model.isTrainingModeEnabled());
  }
}
