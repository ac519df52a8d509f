import { Service } from '../core/dependencyInjection';
import { MdSettingsManager } from './mdSettingsManager';

const documents = {
  getData: 'trainingData',
  getDeleteData: 'trainingDataDelete',
  getDriveTimeData: 'trainingDataDriveTime',
  getDriveTimeDataForQorE: 'trainingDataDriveTimeForQorE',
  getMessagesData: 'trainingDataMessages',
  getRerouteData: 'trainingDataReroute',
  getUpdateData: 'trainingDataUpdate',
  getSortingData: 'trainingDataSorting',
  getStatusSyncData: 'trainingDataStatusSync',
  getEtaUpdate: 'trainingDataEtaUpdate',
  getTemperatureData: 'trainingDataTemperature',
  getCargoCapacityManagementData: 'trainingDataCargoCapacity',
} as const;

// biome-ignore lint/suspicious/noExplicitAny: an answer that was recorded; its reader knows what it holds
type RecordedAnswer = any;

export interface MdTrainingData extends Record<keyof typeof documents, () => RecordedAnswer> {}

/** What stands for the back-end's answers while somebody learns to use the app. Nobody else needs it: it is read late. */
@Service()
export class MdTrainingData extends MdSettingsManager {
  private readonly answers = new Map<string, RecordedAnswer>();
  /** Those that are as the settings have them now. */
  private readonly current = new Set<string>();

  /** Null when there is none. A text that cannot be read is reported, and the former answer stays. */
  read(name: string): RecordedAnswer {
    if (!this.current.has(name)) {
      this.current.add(name);
      try {
        this.answers.set(name, this.mdSettings.getMasterData(`trainingData/${name}`, 'json'));
      } catch (error) {
        this.errorHandler.notifyError(error as Error);
      }
    }
    return this.answers.get(name) ?? null;
  }

  protected update(): void {
    this.current.clear();
  }
}

for (const [getter, name] of Object.entries(documents))
  Object.defineProperty(MdTrainingData.prototype, getter, {
    value(this: MdTrainingData) {
      return this.read(name);
    },
  });
