import type { DelegatedNames } from '../../core/delegateMembers';
import type { AudioManager } from '../../device/audio';
import type { Model } from '../../model/model';
import type { BaseVm } from '../baseVm';
import { runInBackground } from './runInBackground';

const METRES_PER_KILOMETRE = 1000;

export interface Services {
  model: Model;
}

/** Members of the model that the view model also has. */
export const delegatedMembers = {
  model: [
    'generateUniqueId',
    'loadPersistantData',
    'savePersistantData',
    'deletePersistantData',
    'getActiveWorkflows',
    'getModulesForWorkflow',
    'isWorkflowActive',
    'getCurrentLocationId',
    'setCurrentLocationId',
    'getLineCode',
    'setLineCode',
    'getGateObject',
    'setGateObject',
    'setTransponderNo',
    'stopDrivingStateChangedTimer',
  ],
} as const satisfies DelegatedNames<Services>;

/** Operations of other services, and operations of the model that have other units or names here. */
export const serviceOperations = {
  /** Returns kilometres. */
  getInitialMilage(): number {
    return this.model.getInitialMileage();
  },

  calcMilageByUnit(value?: number | string | null, unit?: string): number {
    return this.model.calcMileageByUnit(value, unit);
  },

  saveInitialPositionDistance(kilometres: number): true {
    return runInBackground(this.geoModule.saveInitialPositionDistance(kilometres * METRES_PER_KILOMETRE));
  },

  /** Reports the periods in which the vehicle was faster than the threshold. */
  generateGeoStatActivityStatus(): void {
    this.model.generateGeoStatActivity();
  },

  /** Returns metres. */
  getPositionDistance(): number {
    return this.geoModule.getPositionDistance();
  },

  saveInitialGpsTrackDistance(kilometres: number): true {
    return runInBackground(this.geoModule.saveInitialGpsTrackDistance(kilometres * METRES_PER_KILOMETRE));
  },

  /** Returns metres. */
  getGpsTrackDistance(): number {
    return this.geoModule.getGpsTrackDistance();
  },

  playAudio(name: string, options?: Parameters<AudioManager['play']>[1]): Promise<void> {
    return this.audio.play(name, options);
  },

  stopAudio(name: string): boolean {
    return this.audio.stop(name);
  },

  isPhoneNumberHyperlink(): boolean {
    return this.mdSettings.getSettings('core.telephony.enablePhoneNumberHyperlinkCalls');
  },

  /** Reports the end of the data lock to the back-end, and then ends the lock. */
  async dataUnlock(): Promise<void> {
    await this.model.sendDataLock(false);
    this.model.invokeDataLock(false);
  },
} satisfies ThisType<BaseVm>;
