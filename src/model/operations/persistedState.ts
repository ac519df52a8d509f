import { moment } from '../../core/date';
import { parseOr } from '../../core/json';
import { TOUR_VISITS, type Visits } from '../geofences/visits';
import type { Model } from '../model';
import { isRealText } from '../repository/practice';
import type { AuthenticationState } from '../webservice/auth/authProvider';
import type { ActivityRecord } from './activities';
import { readDriverPause } from './activityStatus';
import type { LastRequest } from './equipment';
import { DEFERRED } from './tourUpdates';

/** What each stored text stands for in the model. */
const persisted: Record<string, (model: Model, text?: string) => void> = {
  transponderNo(model, text) {
    model._transponderNo = text || null;
  },
  navigationDeviceId(model, text = '') {
    model._navigationDeviceId = text;
  },
  [TOUR_VISITS](model, text) {
    model.geoFenceMonitor._visits = parseOr<Visits>(text, {});
  },
  activities(model, text) {
    model._activities = parseOr<ActivityRecord[]>(text, []);
  },
  lastVehicleCheckDone(model, text) {
    model._lastVehicleCheck = parseOr(text, {});
    const { timestamp } = model._lastVehicleCheck;
    model._vehicleCheckDone = !!timestamp && moment(timestamp).isSame(moment(), 'day');
  },
  lastUpdateLoadingUnitRequestTime(model, text) {
    model._lastUpdateLoadingUnitRequestTime = parseOr<LastRequest | null>(text, null);
  },
  [DEFERRED](model, text) {
    model._isTourUpdateDeferred = text === 'true';
  },
  authenticationState(model, text = 'unauthenticated') {
    model._lastKnownAuthenticationState = text as AuthenticationState;
  },
  driverPauseObj(model, text) {
    model.activeDriverPause = readDriverPause(text);
  },
};

export const persistedState = {
  async _loadPersistedState(): Promise<void> {
    await Promise.all([
      this._takeTexts(Object.keys(persisted)),
      this.storedTexts.read(),
      this._loadDataLock(),
      this.tourState.readTourState(),
    ]);
  },

  async _takeTexts(names: string[]): Promise<void> {
    const texts = await this._repository.loadPersistantTexts(names);
    for (const name of names) persisted[name](this, texts.get(name));
  },

  /** The database has what is real again. All that the app has read of it is as at a start, and screens hear of it. */
  async _readAnew(): Promise<void> {
    const practised = Object.keys(persisted).filter((name) => !isRealText(name));
    await Promise.all([
      this._takeTexts(practised),
      this.storedTexts.read(true),
      this.tourState.readTourState(),
      this._readMessagesAnew(),
      this.geoModule.readDistances(),
      this.registration.readAnew(),
    ]);
    this._lastUpdateMiscItemRequestTime = null;
    this.tourState.setInitialTourState();
    this._readActivityHistory(true);
    this._followSpeedSettings(true);
    this._restoreGroupageTaskTimers();
    this.checkForGeofenceUpdate();

    this.tourStateChangedEvent.dispatch(this.getTourState());
    this.transponderNoChangedEvent.dispatch(this._transponderNo);
    this.activitiesDataChangeEvent.dispatch();
    this.onActiveDriverPauseChangedEmitter.emit(this.activeDriverPause);
    this.vehicleCheckDoneChangedEvent.dispatch(this._vehicleCheckDone);
    this._planVehicleCheckReminder();
    this.practice.practiceEndedEvent.dispatch();
  },

  /** A vehicle check is never kept from its way by a lock of an earlier run. */
  async _loadDataLock(): Promise<void> {
    const stored = await this.loadPersistantData('lockWebrequests');
    if (this.app.type !== 'VEHICLECHECK') this.webService.setDataLock(stored === 'true');
    else if (stored !== undefined) await this.deletePersistantData('lockWebrequests');
  },
} satisfies ThisType<Model>;
