import { moment } from '../../core/date';
import { parseOr } from '../../core/json';
import { TOUR_VISITS, type Visits } from '../geoFencing/visits';
import type { Model } from '../model';
import type { AuthenticationState } from '../webservice/auth/authProvider';
import type { ActivityRecord } from './activities';
import { readDriverPause } from './activityStatus';
import type { LastRequest } from './equipment';
import { DEFERRED } from './tourUpdates';
import { PRACTISED_TOURS } from './trainingMode';

/** What each stored text stands for in the model. */
const persisted: Record<string, (model: Model, text?: string) => void> = {
  transponderNo(model, text) {
    model._transponderNo = text || null;
  },
  trainingMode(model, text) {
    model._trainingModeRepository = text === 'true';
    model.webService.setTrainingMode(model.isTrainingModeEnabled());
  },
  [PRACTISED_TOURS](model, text) {
    model._hasPractisedTours = text === 'true';
  },
  currentLocationIdFromInput(model, text = '') {
    model._currentLocationId = text;
  },
  lineCode(model, text = '') {
    model._lineCode = text;
  },
  navigationDeviceId(model, text = '') {
    model._navigationDeviceId = text;
  },
  lastTourState(model, text = '') {
    model._savedTourState = Number.parseInt(text, 10) || 0;
  },
  tourContextNo(model, text = '') {
    model._tourContextNo = text;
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
      this._repository.loadPersistantTexts(Object.keys(persisted)).then((texts) => {
        for (const [name, take] of Object.entries(persisted)) take(this, texts.get(name));
      }),
      this._loadDataLock(),
      this._repository.loadTourState().then((state) => {
        this._tourState = state;
      }),
    ]);
  },

  /** A vehicle check is never kept from its way by a lock of an earlier run. */
  async _loadDataLock(): Promise<void> {
    const stored = await this.loadPersistantData('lockWebrequests');
    if (this.app.type !== 'VEHICLECHECK') this.webService.setDataLock(stored === 'true');
    else if (stored !== undefined) await this.deletePersistantData('lockWebrequests');
  },
} satisfies ThisType<Model>;
