/*
 * Lets screens ask the back-end through one object. The operations named in a table are forwarded
 * to the web service by delegateMembers, which runs each call through whileBusy. The methods
 * written out in the class call the web service themselves, and two of them add what the screen
 * does not know, such as the training state, the permitted branches or the position.
 */
import { type DelegatedMembers, type DelegatedNames, delegateMembers } from '../../core/delegateMembers';
import { Container, Inject, Service } from '../../core/dependencyInjection';
import { whileBusy } from '../../core/whileBusy';
import { MdSettings } from '../../masterData/mdSettings';
import type { Customer } from '../data/customer';
import { GeoModule } from '../positions/geoModule';
import { Registration } from '../registration/registration';
import { TrainingState } from '../trainingState';
import type { MeasuredSensor } from '../webservice/chamberSensors';
import type { CustomerSearch } from '../webservice/operations/addressOperations';
import { WebService } from '../webservice/webservice';

interface Services {
  webService: WebService;
}

/** Operations of the web service. The app is marked as busy while they run. */
const delegatedMembers = {
  webService: [
    'getDriveTime',
    'getDriveTimeForQorE',
    'getTemperatureData',
    'analyzeCargoCapacity',
    'getConfigurationFromHost',
    'getGatesFromHost',
    'getDirectHostEndpoints',
    {
      requestDrivingStyle: 'getDrivingStyle',
      getSensorAlarmsUpdate: 'getSensorAlarms',
      sendReceivedSensorAlarm: 'sendReceivedSensorAlarms',
      getNewOrderingOfStops: 'requestNewOrderingOfStops',
      requestImageSearch: 'imageSearch',
      requestMasterUnitElements: 'masterUnitElements',
    },
  ],
} as const satisfies DelegatedNames<Services>;

/**
 * Merges with the class of the same name, so that the compiler knows the delegated methods. The
 * interface alone creates no code: the call of delegateMembers after the class has to use the same
 * table.
 */
export interface BackendQuestions extends DelegatedMembers<Services, typeof delegatedMembers> {}

/** Questions of screens to the back-end. Their answers are not stored. */
@Service()
export class BackendQuestions {
  @Inject(() => WebService) private readonly webService!: WebService;
  @Inject(() => TrainingState) private readonly trainingState!: TrainingState;
  @Inject(() => MdSettings) private readonly mdSettings!: MdSettings;
  @Inject(() => Registration) private readonly registration!: Registration;
  @Inject(() => GeoModule) private readonly geoModule!: GeoModule;

  constructor() {
    Container.fillInjectionsOf(this);
  }

  /** Returns who has signed at an address before. */
  getLastSignerForAddress(
    ...question: Parameters<WebService['getLastSigner']>
  ): ReturnType<WebService['getLastSigner']> {
    // Unlike the delegated operations, this one does not run through whileBusy.
    return this.webService.getLastSigner(...question);
  }

  /** Reads the sensor data of a push about an alarm. */
  mapSensorData(sensors?: object[] | null): MeasuredSensor[] {
    return this.webService.mapSensorAlarm(sensors, this.trainingState.isTrainingModeEnabled());
  }

  /**
   * Searches only the customers of the branches that the settings name. A search by radius uses the position of the
   * device.
   */
  async searchCustomerMasterDataAddress(searches: readonly CustomerSearch[]): Promise<Customer[]> {
    const { customer, customerBranches } = this.mdSettings.getGroup('core.masterData');
    // A mode without an entry here, such as 'no', gives undefined and so no restriction by branch.
    // An empty registered branch is filtered out, so that '' gives [] and not [''].
    const branchesOf: Partial<Record<string, string[]>> = {
      registration: [this.registration.getBranch()].filter(Boolean),
      configuration: customerBranches ?? [],
    };
    const branches = branchesOf[customer];
    // An empty list and undefined must stay distinct. With 'registration' and the branch '', the
    // list is [] and the result is empty without a request; with 'no', the search goes on with
    // undefined.
    if (branches?.length === 0) return [];
    const coord = this.geoModule.currentPosition()?.coord;
    const located = searches.map((search) => {
      // Without a position, a radius search goes out as it came. At latitude 51 and longitude 9, a
      // search with radius 500 is copied and gets both coordinates; the caller's object is not
      // changed.
      if (!coord || search.type !== 'RADIUS_SEARCH') return search;
      return { ...search, latitude: coord.latitude, longitude: coord.longitude };
    });
    return (await this.webService.getCustomerMasterData(branches, undefined, located)).customers;
  }
}

// Supplies the methods that the interface declares. The false means that the driver does not have
// to wait for the answers.
delegateMembers(BackendQuestions, delegatedMembers, (call) => whileBusy(false, call));
