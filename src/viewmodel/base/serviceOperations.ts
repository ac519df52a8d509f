import type { DelegatedNames } from '../../core/delegateMembers';
import type { AudioManager } from '../../device/audio';
import type { Model } from '../../model/model';
import type { GeoModule } from '../../model/positions/geoModule';
import type { BaseVm } from '../baseVm';
import { runInBackground } from './runInBackground';

const METRES_PER_KILOMETRE = 1000;

export interface Services {
  audio: AudioManager;
  geoModule: GeoModule;
  model: Model;
}

/** Members of services that `BaseVm` also offers, some of them under another name. */
export const delegatedMembers = {
  audio: [{ playAudio: 'play', stopAudio: 'stop' }],
  geoModule: ['getPositionDistance', 'getGpsTrackDistance'],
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
    {
      getInitialMilage: 'getInitialMileage',
      calcMilageByUnit: 'calcMileageByUnit',
      generateGeoStatActivityStatus: 'generateGeoStatActivity',
    },
  ],
} as const satisfies DelegatedNames<Services>;

/** Operations that do more than call one function of a service. */
export const serviceOperations = {
  saveInitialPositionDistance(kilometres: number): true {
    return runInBackground(this.geoModule.saveInitialPositionDistance(kilometres * METRES_PER_KILOMETRE));
  },

  saveInitialGpsTrackDistance(kilometres: number): true {
    return runInBackground(this.geoModule.saveInitialGpsTrackDistance(kilometres * METRES_PER_KILOMETRE));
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
