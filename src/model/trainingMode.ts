import { moment } from '../core/date';
import { Container, Inject, Service } from '../core/dependencyInjection';
import { ignoreError } from '../core/ignoreError';
import { Router } from '../core/router';
import { MdSettings } from '../masterData/mdSettings';
import { LanguageModule } from './appearance/languageModule';
import { readUnfinished, UNFINISHED_CHECK } from './data/unfinishedCheck';
import { TaskTimers } from './driver/taskTimers';
import { OpenWork } from './driverWork/openWork';
import { WorkTransmission } from './driverWork/workTransmission';
import { TourGeofences } from './geofences/tourGeofences';
import { Messenger } from './messages/messenger';
import { logModel } from './modelLog';
import { OfficeChanges } from './officeChanges';
import { OnlineTaskCategory } from './onlineTaskCategory';
import { OpenCheck } from './openCheck';
import { GeoModule } from './positions/geoModule';
import { Registration } from './registration/registration';
import { Repository } from './repository/repository';
import { OnlineTasks } from './sending/onlineTasks';
import { failsForAll } from './sending/requestFailure';
import { StoredTexts } from './storedTexts';
import { TourState } from './tourData/tourState';
import { ServerProcessings } from './tours/serverProcessings';
import { TourDeletion } from './tours/tourDeletion';
import { TourRequests } from './tours/tourRequests';
import { TrainingState } from './trainingState';

const { CATEGORY_REAL_TOURS } = OnlineTaskCategory;

/** Unfinished work prevents training mode for this long, so that a driver can still continue it after a weekend. */
const UNFINISHED_WORK_TIMEOUT: [number, 'days'] = [3, 'days'];

/**
 * Switches training mode on and off, as the settings, the back-end or the driver want it. In training mode, the
 * driver's entries are not sent, except for a few such as those in the tachograph archive.
 */
@Service()
export class TrainingMode {
  @Inject(() => TrainingState) private readonly trainingState!: TrainingState;
  @Inject(() => OpenWork) private readonly openWork!: OpenWork;
  @Inject(() => WorkTransmission) private readonly workTransmission!: WorkTransmission;
  @Inject(() => Repository) private readonly repository!: Repository;
  @Inject(() => StoredTexts) private readonly texts!: StoredTexts;
  @Inject(() => Registration) private readonly registration!: Registration;
  @Inject(() => MdSettings) private readonly mdSettings!: MdSettings;
  @Inject(() => Router) private readonly router!: Router;
  @Inject(() => LanguageModule) private readonly languageModule!: LanguageModule;
  @Inject(() => OpenCheck) private readonly openCheck!: OpenCheck;
  @Inject(() => OfficeChanges) private readonly officeChanges!: OfficeChanges;
  @Inject(() => OnlineTasks) private readonly onlineTasks!: OnlineTasks;
  @Inject(() => TourState) private readonly tourState!: TourState;
  @Inject(() => TaskTimers) private readonly taskTimers!: TaskTimers;
  @Inject(() => TourDeletion) private readonly tourDeletion!: TourDeletion;
  @Inject(() => TourGeofences) private readonly tourGeofences!: TourGeofences;
  @Inject(() => TourRequests) private readonly tourRequests!: TourRequests;
  @Inject(() => ServerProcessings) private readonly serverProcessings!: ServerProcessings;
  @Inject(() => Messenger) private readonly messenger!: Messenger;
  @Inject(() => GeoModule) private readonly geoModule!: GeoModule;

  /** Whether the settings want training mode, and whether the driver or a push has switched it on. */
  private isSetting = false;
  private isSwitchedOn = false;
  /**
   * The running change of the mode, or the check whether the mode can change. Screens that open meanwhile wait for it.
   */
  changing?: Promise<void>;

  constructor() {
    Container.fillInjectionsOf(this);
    this.texts.subscribe('trainingMode', (text) => {
      this.isSwitchedOn = text === 'true';
    });
    this.openCheck.endedEvent.add(() => this.settle().catch(ignoreError));
  }

  /**
   * Called at the start, before the registration is read or anything is entered: the settings may want another mode
   * than in the last run of the app. If the mode cannot change, the app starts in the former one and tries again later.
   */
  async initialize(): Promise<void> {
    this.isSetting = this.readSetting();
    // Real work that the last run of the app has left must be finished or queued first.
    const enabled = this.isTrainingModeWanted() && !(await this.hasRealWork());
    if (enabled === this.trainingState.isTrainingModeEnabled()) return;
    try {
      if (enabled) return await this.beginTrainingMode();
      // This also stores the request for the real tours, which is sent later.
      await this.repository.restoreRealData(CATEGORY_REAL_TOURS);
      await Promise.all([this.texts.read(), this.tourState.readTourState()]);
    } catch (error) {
      ignoreError(error);
    }
  }

  /** Whether training mode is wanted. It may not be on yet, because open work has to end first. */
  isTrainingModeWanted(): boolean {
    return this.isSetting || this.isSwitchedOn;
  }

  /**
   * Switches training mode on or off, as soon as that is possible.
   *
   * @param isByDriver whether the driver wants it. They see a message if the change has to wait.
   */
  setTrainingMode(enabled: boolean, isByDriver = false): void {
    const change = async () => {
      await this.texts.save('trainingMode', String(enabled));
      this.isSwitchedOn = enabled;
      await this.settle();
      if (!isByDriver || this.isTrainingModeWanted() === this.trainingState.isTrainingModeEnabled()) return;
      this.router.routeTo('resultView', {
        resultViewTitle: 'menu.toggleTrainingMode',
        resultViewText: this.languageModule.translate('tourPreloadDataView.abortWarning'),
      });
    };
    change().catch(ignoreError);
  }

  onSettingsChanged(): void {
    this.isSetting = this.readSetting();
    this.settle().catch(ignoreError);
  }

  /**
   * Changes the mode if another one is wanted and no work is open. Otherwise, real work would be deleted together with
   * practised work, or a practised check would be sent. Called again and again until the mode has changed.
   */
  async settle(): Promise<void> {
    if (!this.changing && !this.mayChange()) return;
    const attempt = this.changing?.then(() => this.change()) ?? this.change();
    const ended = attempt
      .catch(() => undefined)
      .then(() => {
        if (this.changing === ended) this.changing = undefined;
      });
    this.changing = ended;
    await attempt;
  }

  private mayChange(): boolean {
    const { openCheck, trainingState } = this;
    const isWanted = this.isTrainingModeWanted();
    if (isWanted === trainingState.isTrainingModeEnabled()) return false;
    // A real check would never be sent if training mode began while it is open.
    return isWanted ? !openCheck.isBegun() : !openCheck.isDriverAtWork();
  }

  private async change(): Promise<void> {
    const { trainingState } = this;
    if (!this.mayChange()) return;
    // Work that the driver has finished is queued in the mode in which it was done.
    await this.workTransmission.enqueue();
    const hasRealWork = await this.hasRealWork();
    // All changes of the registration are stored before the mode changes.
    await this.officeChanges.carryOut();
    await this.registration.waitUntilSaved();
    if (!this.mayChange()) return;
    const enabled = this.isTrainingModeWanted();
    if (enabled && (hasRealWork || this.openWork.hasBegun() || this.officeChanges.isAnyLeft())) return;
    // The check opens again, but waits for `changing` before it begins.
    this.openCheck.restart();
    logModel('setTrainingMode', 'changing training mode state', 'application', ['to', enabled]);
    await (enabled ? this.beginTrainingMode() : this.endTrainingMode());
    trainingState.trainingModeChangedEvent.dispatch(enabled);
    if (enabled) return;
    // A running attempt may have begun before the driver practised again, so another one must follow it.
    const options = { replace: true, hasNewData: true };
    const attempt = () => this.fetchRealTours(true);
    this.onlineTasks.tryUntilDone(CATEGORY_REAL_TOURS, undefined, attempt, options).catch(ignoreError);
  }

  /**
   * Begins training mode and stores copies of the real data. If the device has no room for them, training mode does not
   * begin.
   */
  private async beginTrainingMode(): Promise<void> {
    this.trainingState.switch('on');
    this.taskTimers.keepRealTaskTimers();
    try {
      await this.repository.backUpRealData();
    } catch (error) {
      this.trainingState.switch('off');
      throw error;
    }
  }

  /**
   * Ends training mode and restores the real data. If that fails, the driver goes on practising. Does not wait for the
   * back-end.
   */
  private async endTrainingMode(): Promise<void> {
    const { trainingState } = this;
    trainingState.switch('ending');
    this.registration.dropUnconfirmedChanges();
    try {
      await this.onlineTasks.set(CATEGORY_REAL_TOURS, true);
      await this.tourDeletion.deletePractisedTours();
      // Other parts depend on these data, so `practiceEndedEvent` is dispatched afterwards.
      await Promise.all([
        this.texts.read(true),
        this.tourState.reloadAfterTraining(),
        this.geoModule.readDistances(),
        this.registration.reloadAfterTraining(),
      ]);
    } catch (error) {
      trainingState.switch('on');
      throw error;
    }
    trainingState.switch('off');
    trainingState.practiceEndedEvent.dispatch();
    this.tourGeofences.updateGeoFencing();
  }

  async fetchRealTours(sync = false): Promise<void> {
    await this.changing;
    if (this.trainingState.isTrainingModeEnabled()) return;
    await this.askForRegistration().catch((error) => {
      if (failsForAll(error)) throw error;
      ignoreError(error);
    });
    if (!this.registration.getComObj().comId) return;
    const tours = await this.tourRequests.requestGroupageServerData(sync);
    await this.serverProcessings.markStillOpen(tours.process());
    // If this request fails, it is repeated automatically.
    this.messenger.requestMessengerUpdate(sync, 'messengerUpdateResult').catch(ignoreError);
  }

  private readSetting(): boolean {
    // Compares texts, because the text "false" would otherwise switch training mode on, and no check would be sent.
    return String(this.mdSettings.getSettings('core.backendCommunication.trainingMode')) === 'true';
  }

  /** Whether there is real work that the driver has not finished, or that is not queued yet. */
  private async hasRealWork(): Promise<boolean> {
    if (this.trainingState.isTrainingModeEnabled()) return false;
    if (this.officeChanges.isAnyLeft() || (await this.hasUnfinishedCheck())) return true;
    const [from, to] = [
      moment().subtract(...UNFINISHED_WORK_TIMEOUT),
      moment().add(...UNFINISHED_WORK_TIMEOUT),
    ];
    return this.repository.hasUnsentWork(from, to);
  }

  /**
   * Whether a check was interrupted, for example because the phone has ended the app. The driver can still continue it.
   */
  private async hasUnfinishedCheck(): Promise<boolean> {
    return readUnfinished(await this.texts.load(UNFINISHED_CHECK)).length > 0;
  }

  /** Requests the registration from the back-end, because the office may have changed it during practice. */
  private async askForRegistration(): Promise<void> {
    const { registration } = this;
    await registration.requestCurrentRegistration();
    // After this request, the back-end no longer knows the name that the box uses for the vehicle. So the name is sent
    // again.
    if (registration.getVehicleSymbolicName()) await registration.verifyRegistration();
  }
}
