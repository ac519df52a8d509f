import type { AudioManager } from '../../device/audio';
import type { Model } from '../../model/model';
import type { BaseVm } from '../baseVm';
import { start } from './start';

const METRES_PER_KILOMETRE = 1000;

/** What the view model offers of the central model as it is. */
export const modelOperations = [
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
] as const satisfies (keyof Model)[];

/** What it offers of other services, or in other units and names. */
export const forwarded = {
  /** In kilometres. */
  getInitialMilage(): number {
    return this.model.getInitialMileage();
  },

  calcMilageByUnit(value?: number | string | null, unit?: string): number {
    return this.model.calcMileageByUnit(value, unit);
  },

  saveInitialPositionDistance(kilometres: number): true {
    return start(this.geoModule.saveInitialPositionDistance(kilometres * METRES_PER_KILOMETRE));
  },

  /** Sends the times at which the vehicle was fast. */
  generateGeoStatActivityStatus(): void {
    this.model.generateGeoStatActivity();
  },

  /** In metres. */
  getPositionDistance(): number {
    return this.geoModule.getPositionDistance();
  },

  saveInitialGpsTrackDistance(kilometres: number): true {
    return start(this.geoModule.saveInitialGpsTrackDistance(kilometres * METRES_PER_KILOMETRE));
  },

  /** In metres. */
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

  /** Ends the lock of web requests, once the back-end knows of it. */
  async dataUnlock(): Promise<void> {
    await this.model.sendDataLock(false);
    this.model.invokeDataLock(false);
  },
} satisfies ThisType<BaseVm>;
