import { ignoreError } from '../../core/ignoreError';
import type { Model } from '../model';
import { OnlineTaskCategory } from '../onlineTaskRules';
import { failsForAll } from '../requestFailure';

const { CATEGORY_REAL_TOURS } = OnlineTaskCategory;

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

  /**
   * For the start: what waits from before was entered in the mode that is on. That may be another one than in the last
   * run, and nothing is read or entered before the database has followed.
   */
  async _beginInTrainingMode(): Promise<void> {
    this._trainingModeSettings = this._wantsTrainingMode();
    const enabled = this.isTrainingModeEnabled();
    this.webService.setTrainingMode(enabled);
    if (enabled === this._hasPractisedTours) return;
    if (enabled) return this._beginPractice();
    // The request for the real tours is recorded with it, and made when the app can.
    await this._repository.endPractice(CATEGORY_REAL_TOURS);
    await this._loadPersistedState();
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
    // Nothing is entered between two modes.
    await this._endOfPractice.catch(() => undefined);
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
    if (enabled) return this._beginPractice();
    await this._tryUntilDone(
      CATEGORY_REAL_TOURS,
      undefined,
      () => this._replacePractisedTours(true),
      // Training mode may have been on again while the last attempt was on its way.
      { replace: true, isNews: true },
    );
  },

  async _beginPractice(): Promise<void> {
    this._hasPractisedTours = true;
    this._realTaskTimers = [...this._groupageTaskTimer];
    await this._repository.beginPractice();
  },

  async _replacePractisedTours(sync = false): Promise<void> {
    if (this.isTrainingModeEnabled()) return;
    if (this._hasPractisedTours) {
      this._endOfPractice = this._deletePractisedTours();
      await this._endOfPractice;
    }
    await this._askForRegistration().catch((error) => {
      if (failsForAll(error)) throw error;
      ignoreError(error);
    });
    if (!this.registration.getComObj().comId) return;
    const tours = await this.requestGroupageServerData(sync);
    await this._markStillOpen(tours.process());
    // It is repeated by itself.
    this.requestMessengerUpdate(sync, 'messengerUpdateResult').catch(ignoreError);
  },

  /** Dispatchers may have changed it meanwhile. */
  async _askForRegistration(): Promise<void> {
    const { registration } = this;
    await registration.requestCurrentRegistration();
    // The question makes the back-end forget how the box calls its vehicle.
    if (registration.getVehicleSymbolicName()) await registration.verifyRegistration();
  },
} satisfies ThisType<Model>;
