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

// biome-ignore lint/suspicious/noExplicitAny: only the caller knows the type of a recorded answer
type RecordedAnswer = any;

export interface MdTrainingData extends Record<keyof typeof documents, () => RecordedAnswer> {}

/** Recorded answers that replace the back-end's answers in training mode. They are only read when they are needed. */
@Service()
export class MdTrainingData extends MdSettingsManager {
  private readonly answers = new Map<string, RecordedAnswer>();
  /** Names of the answers that were read since the last change of the settings. */
  private readonly current = new Set<string>();

  /**
   * Returns a recorded answer, or null if there is none. If its text cannot be read, reports this and returns the
   * answer that was read before.
   */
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
