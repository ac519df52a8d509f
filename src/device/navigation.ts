import type { NavigationPlugin } from '../../platform/plugins';
import { LanguageModule } from '../contracts/languageModule';
import { MdVehicle } from '../contracts/mdVehicle';
import { Registration } from '../contracts/registration';
import { Container, Inject, Service } from '../core/dependencyInjection';
import { TypedEventEmitter } from '../core/events';
import { ignoreError } from '../core/ignoreError';
import { MdSettings } from '../masterData/mdSettings';
import { requirePlugin, wrapPlugin } from './error';
import { type NavigationTarget, type TargetAddress, toNavigationTarget } from './navigationTarget';
import { createOutcomeLog, listenTo } from './plugin';
import { Reporting } from './reporting';
import { SentConfiguration } from './sentConfiguration';

const logOutcome = createOutcomeLog('device/navigation', 'navigation');

/** The navigation app: another app, which gets the data of the vehicle and guides the driver to an address. */
@Service()
export class Navigation {
  @Inject(() => Registration) private readonly registration!: Registration;
  @Inject(() => MdSettings) private readonly mdSettings!: MdSettings;
  @Inject(() => Reporting) private readonly reporting!: Reporting;
  @Inject(() => LanguageModule) private readonly languageModule!: LanguageModule;
  @Inject(() => MdVehicle) private readonly mdVehicle!: MdVehicle;

  private readonly onLicenseChangedEmitter = new TypedEventEmitter<string>();
  readonly onLicenseChanged = this.onLicenseChangedEmitter.event;
  private readonly onDestinationReachedEmitter = new TypedEventEmitter();
  readonly onDestinationReached = this.onDestinationReachedEmitter.event;

  private plugin?: NavigationPlugin;
  private readonly sentConfiguration = new SentConfiguration();
  private packageInfo?: { packageName: string; versionName: string };
  private navigationDeviceId: string | null = null;

  /** Returns the package of the navigation app, or undefined before the app was configured. */
  readonly getPackageInfo = () => this.packageInfo;
  /** Returns the id to which the licence of the navigation app is bound, or null until the app has reported it. */
  readonly getNavigationDeviceId = () => this.navigationDeviceId;

  constructor() {
    Container.fillInjectionsOf(this);
  }

  initialize(entry?: NavigationPlugin): void {
    this.plugin = wrapPlugin(entry);
    if (this.plugin)
      listenTo(this.plugin, {
        license: ({ navigationDeviceId }) => {
          if (navigationDeviceId === this.navigationDeviceId) return;
          this.navigationDeviceId = navigationDeviceId;
          this.onLicenseChangedEmitter.emit(navigationDeviceId);
        },
        destinationReached: () => this.onDestinationReachedEmitter.emit(),
      });
    this.mdSettings.addListener(this.configure, this);
    this.registration.registrationChangedEvent.add(this.configure, this);
    this.languageModule.addUserListener(this.configure, this);
    this.mdVehicle.changedEvent.add(this.configure, this);
  }

  /** Configures the navigation app if the configuration has changed. */
  configure(): void {
    const { plugin } = this;
    if (!plugin) return;
    const { api, packageName, iosApplication } = this.mdSettings.getSettings('core.navigation') ?? {};
    const vehicleNo = this.registration.getVehicleNo();
    const configuration = {
      api,
      packageName,
      iosApplication,
      deviceNo: this.registration.getDeviceId(),
      language: this.languageModule.getUserLang(),
      vehicleData: this.mdVehicle.filterByKeyValue('No', vehicleNo, true)[0],
    };
    const { deviceNo, language } = configuration;
    const values = Object.entries({ api, packageName, deviceNo, language, vehicleNo });
    this.sentConfiguration
      .sendIfChanged(configuration, (changed) => {
        this.packageInfo = { packageName: packageName || '', versionName: '' };
        const { LEVEL_NORMAL } = this.reporting;
        const source = ['navigation', 'device/navigation', 'configure'] as const;
        this.reporting.report(LEVEL_NORMAL, ...source, 'initializing navigation', values);
        return logOutcome('configure', plugin.configure(changed), values);
      })
      ?.catch(ignoreError)
      .then(() => plugin.getPackageInfo())
      .then((packageInfo) => {
        this.packageInfo = packageInfo;
      })
      .catch(ignoreError);
  }

  /**
   * Guides the driver to the address. Without one, the navigation app only opens.
   *
   * @param simulate shows the drive while the vehicle stands
   */
  startNavigation(address?: TargetAddress, simulate = false): Promise<void> {
    const target = address && this.normalizeAddress(address);
    return logOutcome(
      'startNavigation',
      requirePlugin(this.plugin).then((plugin) => plugin.startNavigation({ target, simulate })),
      Object.entries(target ?? {}),
    );
  }

  stopNavigation(): Promise<void> {
    return logOutcome(
      'stopNavigation',
      requirePlugin(this.plugin).then((plugin) => plugin.stopNavigation()),
    );
  }

  normalizeAddress(address: TargetAddress): NavigationTarget {
    const { defaultCountryCode, useAddressOnly } = this.mdSettings.getSettings('core.navigation') ?? {};
    return toNavigationTarget(address, defaultCountryCode || '', useAddressOnly);
  }
}
