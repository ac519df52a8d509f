import { ignoreError } from '../../core/ignoreError';
import type { Model } from '../model';

/** In training mode nothing that is entered leaves the device. The settings or the back-end switch it on. */
export const trainingMode = {
  isTrainingModeEnabled(): boolean {
    return this._trainingModeSettings || this._trainingModeRepository;
  },

  setTrainingMode(enabled: boolean): void {
    const store = async () => {
      await this.savePersistantData('trainingMode', String(enabled));
      this._changeTrainingMode(() => {
        this._trainingModeRepository = enabled;
      });
    };
    store().catch(ignoreError);
  },

  _readTrainingMode(): void {
    this._changeTrainingMode(() => {
      this._trainingModeSettings = this.mdSettings.getSettings('core.backendCommunication.trainingMode');
    });
  },

  _changeTrainingMode(change: () => void): void {
    const before = this.isTrainingModeEnabled();
    change();
    const enabled = this.isTrainingModeEnabled();
    if (enabled !== before) this.trainingModeChangedEvent.dispatch(enabled);
  },

  _onTrainingModeChanged(enabled: boolean): void {
    this._log('setTrainingMode', 'changing training mode state', 'application', ['to', enabled]);
    this.webService.setTrainingMode(enabled);
  },
} satisfies ThisType<Model>;
