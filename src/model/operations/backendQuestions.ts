import type { DateTime } from '../../core/date';
import type { Customer } from '../data/customer';
import type { Model } from '../model';
import type { MeasuredSensor } from '../webservice/measurements';
import type { CustomerSearch } from '../webservice/operations/addresses';
import type { WebService } from '../webservice/webservice';
import { toWebService } from './toWebService';

/** What screens ask and nobody keeps. */
export const backendQuestions = {
  ...toWebService({
    requestDrivingStyle: 'getDrivingStyle',
    getDriveTime: 'getDriveTime',
    getDriveTimeForQorE: 'getDriveTimeForQorE',
    getTemperatureData: 'getTemperatureData',
    getSensorAlarmsUpdate: 'getSensorAlarms',
    sendReceivedSensorAlarm: 'sendReceivedSensorAlarms',
    analyzeCargoCapacity: 'analyzeCargoCapacity',
  }),

  /** See the web service. */
  getBackendTime(time: number): DateTime {
    return this.webService.getBackendTime(time);
  },

  /** Who has signed there before. */
  getLastSignerForAddress(
    ...question: Parameters<WebService['getLastSigner']>
  ): ReturnType<WebService['getLastSigner']> {
    return this.webService.getLastSigner(...question);
  },

  /** Reads what is pushed when a sensor raises an alarm. */
  mapSensorData(sensors?: object[] | null): MeasuredSensor[] {
    return this.webService.mapSensorAlarm(sensors, this.isTrainingModeEnabled());
  },

  /** Only among the customers of the branches that the settings name; a search by radius is made around the device. */
  async searchCustomerMasterDataAddress(searches: readonly CustomerSearch[]): Promise<Customer[]> {
    const { customer, customerBranches } = this.mdSettings.getGroup('core.masterData');
    const branchesOf: Partial<Record<string, string[]>> = {
      registration: [this.registration.getBranch()].filter(Boolean),
      configuration: customerBranches ?? [],
    };
    const branches = branchesOf[customer];
    if (branches?.length === 0) return [];
    const coord = this.geoModule.currentPosition()?.coord;
    const located = searches.map((search) => {
      if (!coord || search.type !== 'RADIUS_SEARCH') return search;
      return { ...search, latitude: coord.latitude, longitude: coord.longitude };
    });
    return (await this.webService.getCustomerMasterData(branches, undefined, located)).customers;
  },
} satisfies ThisType<Model>;
