import { moment } from '../../core/date';
import { ignoreError } from '../../core/ignoreError';
import type { Model } from '../model';
import { OnlineTaskCategory } from '../onlineTaskRules';
import { NOTED_COUPLINGS } from '../repository/practice';
import { failsForAll } from '../requestFailure';

const { CATEGORY_REAL_TOURS } = OnlineTaskCategory;

/** By the name of the push. */
export type NotedCoupling = [name: string, couple: object];

/** Who goes on with something after a weekend finds it. What lies about longer keeps nobody from practising. */
const LONGEST_BREAK: [number, 'days'] = [3, 'days'];

/** In training mode nothing that is entered leaves the device. The settings or the back-end switch it on. */
export const trainingMode = {
  isTrainingModeEnabled(): boolean {
    return this._isTraining;
  },

  /** It may still have to wait for open work. */
  isTrainingModeWanted(): boolean {
    return this._trainingModeSettings || this._trainingModeRepository;
  },

  /** @param isByDriver he learns it when the change has to wait */
  setTrainingMode(enabled: boolean, isByDriver = false): void {
    const change = async () => {
      await this.savePersistantData('trainingMode', String(enabled));
      this._trainingModeRepository = enabled;
      await this._changeTrainingMode();
      if (!isByDriver || this.isTrainingModeWanted() === this.isTrainingModeEnabled()) return;
      this.router.routeTo('resultView', {
        resultViewTitle: 'menu.toggleTrainingMode',
        resultViewText: this.languageModule.translate('tourPreloadDataView.abortWarning'),
      });
    };
    change().catch(ignoreError);
  },

  /** For the start: the mode may be another one than in the last run. Nothing is read or entered before that is settled. */
  async _beginInTrainingMode(): Promise<void> {
    this._trainingModeSettings = this._readTrainingSetting();
    // What is left of the last run is handed on or taken up before it changes.
    const enabled = this.isTrainingModeWanted() && !(await this._hasRealWork());
    this._isTraining = enabled;
    this.webService.setTrainingMode(enabled);
    if (enabled === this._hasPractisedTours) return;
    if (enabled) return this._beginPractice();
    // The request for the real tours is recorded with it, and made when the app can.
    await this._repository.endPractice(CATEGORY_REAL_TOURS);
    await this._loadPersistedState();
  },

  _readTrainingMode(): void {
    this._trainingModeSettings = this._readTrainingSetting();
    this._changeTrainingMode().catch(ignoreError);
  },

  _readTrainingSetting(): boolean {
    return this.mdSettings.getSettings('core.backendCommunication.trainingMode');
  },

  /**
   * The mode changes between two pieces of work: what was begun in earnest would go with training mode, and a practised
   * check would be sent. Until then it is tried again and again.
   */
  async _changeTrainingMode(): Promise<void> {
    if (this.isTrainingModeWanted() === this.isTrainingModeEnabled()) return;
    // What the driver has ended by then is handed on in the mode in which he did it.
    await this._enqueueGroupageProcessings();
    const hasRealWork = await this._hasRealWork();
    // Nothing is entered between two modes.
    await this._endOfPractice?.catch(() => undefined);
    const enabled = this.isTrainingModeWanted();
    if (enabled === this.isTrainingModeEnabled() || this.isWorkflowActive('vehicleCheck')) return;
    const isWorking = !this._hasPractisedTours && this._begunProcessings.some((begun) => begun.isValid());
    if (enabled && (hasRealWork || isWorking)) return;
    this._isTraining = enabled;
    this.trainingModeChangedEvent.dispatch(enabled);
  },

  /** What the driver has entered, and what is not on its way to the back-end yet. */
  async _hasRealWork(): Promise<boolean> {
    if (this._hasPractisedTours) return false;
    const [from, to] = [moment().subtract(...LONGEST_BREAK), moment().add(...LONGEST_BREAK)];
    return this._repository.hasUnsentWork(from, to);
  },

  /** Keeps what was coupled in earnest during training mode. */
  async noteCoupling(name: string, couple: object): Promise<void> {
    if (!this._hasPractisedTours) return;
    this._notedCouplings.push([name, couple]);
    await this.savePersistantData(NOTED_COUPLINGS, JSON.stringify(this._notedCouplings));
  },

  /** None before training mode has ended. */
  async takeNotedCouplings(): Promise<NotedCoupling[]> {
    if (this._hasPractisedTours || this._notedCouplings.length === 0) return [];
    const noted = this._notedCouplings.splice(0);
    await this.deletePersistantData(NOTED_COUPLINGS);
    return noted;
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
    // It waits for no answer of the back-end, not even for one to the end of the practice before.
    await this.onlineTasks.set(CATEGORY_REAL_TOURS, true);
    await this._endPractice();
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

  async _endPractice(): Promise<void> {
    if (this.isTrainingModeEnabled() || !this._hasPractisedTours) return;
    if (!this._endOfPractice) {
      const clear = () => {
        this._endOfPractice = undefined;
      };
      this._endOfPractice = this._deletePractisedTours();
      this._endOfPractice.then(clear, clear);
    }
    await this._endOfPractice;
  },

  async _replacePractisedTours(sync = false): Promise<void> {
    if (this.isTrainingModeEnabled()) return;
    await this._endPractice();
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
