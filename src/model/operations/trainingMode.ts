import { ignoreError } from '../../core/ignoreError';
import type { Model } from '../model';
import { OnlineTaskCategory } from '../onlineTaskRules';

export const PRACTISED_TOURS = 'practisedTours';

/** In training mode nothing that is entered leaves the device. The settings or the back-end switch it on. */
export const trainingMode = {
  isTrainingModeEnabled(): boolean {
    return this._trainingModeSettings || this._trainingModeRepository;
  },

  setTrainingMode(enabled: boolean): void {
    this._changeTrainingMode(async () => {
      await this.savePersistantData('trainingMode', String(enabled));
      return () => {
        this._trainingModeRepository = enabled;
      };
    }).catch(ignoreError);
  },

  /** For the start: what waits from before was entered in the mode that is on. */
  _beginInTrainingMode(): void {
    this._trainingModeSettings = this._wantsTrainingMode();
    this.webService.setTrainingMode(this.isTrainingModeEnabled());
  },

  _readTrainingMode(): void {
    if (this._wantsTrainingMode() === this._trainingModeSettings) return;
    this._changeTrainingMode(async () => () => {
      this._trainingModeSettings = this._wantsTrainingMode();
    }).catch(ignoreError);
  },

  _wantsTrainingMode(): boolean {
    return this.mdSettings.getSettings('core.backendCommunication.trainingMode');
  },

  /** What the driver has ended by then is handed on in the mode in which he did it. */
  async _changeTrainingMode(prepare: () => Promise<() => void>): Promise<void> {
    await this._enqueueGroupageProcessings();
    const change = await prepare();
    const before = this.isTrainingModeEnabled();
    change();
    const enabled = this.isTrainingModeEnabled();
    if (enabled !== before) this.trainingModeChangedEvent.dispatch(enabled);
  },

  _onTrainingModeChanged(enabled: boolean): void {
    this._log('setTrainingMode', 'changing training mode state', 'application', ['to', enabled]);
    this.webService.setTrainingMode(enabled);
    this._followTrainingMode().catch(ignoreError);
  },

  /** Once training mode has ended, the device has its real tours again as soon as the back-end gives them. */
  async _followTrainingMode(): Promise<void> {
    const enabled = this.isTrainingModeEnabled();
    if (enabled === this._hasPractisedTours) return;
    if (enabled) {
      this._hasPractisedTours = true;
      await this.savePersistantData(PRACTISED_TOURS, 'true');
      return;
    }
    await this._tryUntilDone(
      OnlineTaskCategory.CATEGORY_REAL_TOURS,
      undefined,
      () => this._replacePractisedTours(true),
      { replace: true },
    );
  },

  async _replacePractisedTours(sync = false): Promise<void> {
    if (this.isTrainingModeEnabled()) return;
    if (this._hasPractisedTours) {
      await this._deletePractisedTours();
      await this._deletePractisedMessages();
      this._hasPractisedTours = false;
      await this.deletePersistantData(PRACTISED_TOURS);
    }
    if (!this.registration.getComObj().comId) return;
    await this.requestGroupageServerData(sync);
    // It is repeated by itself.
    this.requestMessengerUpdate(sync, 'messengerUpdateResult').catch(ignoreError);
  },
} satisfies ThisType<Model>;
