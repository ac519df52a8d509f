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
import { Practice } from './practice';
import { Registration } from './registration/registration';
import { Repository } from './repository/repository';
import { OnlineTasks } from './sending/onlineTasks';
import { failsForAll } from './sending/requestFailure';
import { StoredTexts } from './storedTexts';
import { TourState } from './tourData/tourState';
import { ServerProcessings } from './tours/serverProcessings';
import { TourDeletion } from './tours/tourDeletion';
import { TourRequests } from './tours/tourRequests';

const { CATEGORY_REAL_TOURS } = OnlineTaskCategory;

/** Who goes on with something after a weekend finds it. What lies about longer keeps nobody from practising. */
const LONGEST_BREAK: [number, 'days'] = [3, 'days'];

/** In training mode nothing that is entered leaves the device. The settings or the back-end switch it on. */
@Service()
export class TrainingMode {
  @Inject(() => Practice) private readonly practice!: Practice;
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

  /** What the settings want, and what the driver or a push has switched on. */
  private isSetting = false;
  private isSwitchedOn = false;
  /** There while the mode changes, or finds out whether it can. What is opened meanwhile begins after it. */
  changing?: Promise<void>;

  constructor() {
    Container.fillInjectionsOf(this);
    this.texts.follow('trainingMode', (text) => {
      this.isSwitchedOn = text === 'true';
    });
    this.openCheck.endedEvent.add(() => this.settle().catch(ignoreError));
  }

  /**
   * For the start: the mode may be another one than in the last run. Nothing is read or entered before that is settled.
   * Where it cannot change, the app starts in the one before, and tries again later.
   */
  async initialize(): Promise<void> {
    this.isSetting = this.readSetting();
    // What is left of the last run is handed on or taken up before it changes.
    const enabled = this.isTrainingModeWanted() && !(await this.hasRealWork());
    if (enabled === this.practice.isTrainingModeEnabled()) return;
    try {
      if (enabled) return await this.beginPractice();
      // The request for the real tours is recorded with it, and made when the app can.
      await this.repository.endPractice(CATEGORY_REAL_TOURS);
      await Promise.all([this.texts.read(), this.tourState.readTourState()]);
    } catch (error) {
      ignoreError(error);
    }
  }

  /** It may still have to wait for open work. */
  isTrainingModeWanted(): boolean {
    return this.isSetting || this.isSwitchedOn;
  }

  /** @param isByDriver he learns it when the change has to wait */
  setTrainingMode(enabled: boolean, isByDriver = false): void {
    const change = async () => {
      await this.texts.save('trainingMode', String(enabled));
      this.isSwitchedOn = enabled;
      await this.settle();
      if (!isByDriver || this.isTrainingModeWanted() === this.practice.isTrainingModeEnabled()) return;
      this.router.routeTo('resultView', {
        resultViewTitle: 'menu.toggleTrainingMode',
        resultViewText: this.languageModule.translate('tourPreloadDataView.abortWarning'),
      });
    };
    change().catch(ignoreError);
  }

  followSettings(): void {
    this.isSetting = this.readSetting();
    this.settle().catch(ignoreError);
  }

  /**
   * The mode changes between two pieces of work: what was begun in earnest would go with training mode, and a practised
   * check would be sent. Until then it is tried again and again.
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
    const { openCheck, practice } = this;
    const isWanted = this.isTrainingModeWanted();
    if (isWanted === practice.isTrainingModeEnabled()) return false;
    // What was begun in earnest would never arrive.
    return isWanted ? !openCheck.isBegun() : !openCheck.isDriverAtWork();
  }

  private async change(): Promise<void> {
    const { practice } = this;
    if (!this.mayChange()) return;
    // What the driver has ended by then is handed on in the mode in which he did it.
    await this.workTransmission.enqueue();
    const hasRealWork = await this.hasRealWork();
    // Nothing is entered between two modes.
    await this.officeChanges.carryOut();
    await this.registration.untilSaved();
    if (!this.mayChange()) return;
    const enabled = this.isTrainingModeWanted();
    if (enabled && (hasRealWork || this.openWork.hasBegun() || this.officeChanges.isAnyLeft())) return;
    // It waits until the mode has changed.
    this.openCheck.beginAnew();
    logModel('setTrainingMode', 'changing training mode state', 'application', ['to', enabled]);
    await (enabled ? this.beginPractice() : this.endPractice());
    practice.trainingModeChangedEvent.dispatch(enabled);
    if (enabled) return;
    // Training mode may have been on again while the last attempt was on its way.
    const options = { replace: true, isNews: true };
    const attempt = () => this.fetchRealTours(true);
    this.onlineTasks.tryUntilDone(CATEGORY_REAL_TOURS, undefined, attempt, options).catch(ignoreError);
  }

  /** What is real is kept aside. A device that has no room for it does not begin. */
  private async beginPractice(): Promise<void> {
    this.practice.switch('on');
    this.taskTimers.keepRealTaskTimers();
    try {
      await this.repository.beginPractice();
    } catch (error) {
      this.practice.switch('off');
      throw error;
    }
  }

  /** What is real comes back, or the driver goes on practising. No answer of the back-end is waited for. */
  private async endPractice(): Promise<void> {
    const { practice } = this;
    practice.switch('ending');
    this.registration.dropOpenCalls();
    try {
      await this.onlineTasks.set(CATEGORY_REAL_TOURS, true);
      await this.tourDeletion.deletePractisedTours();
      // The others build on it, and hear of the end when it is there.
      await Promise.all([
        this.texts.read(true),
        this.tourState.readAnew(),
        this.geoModule.readDistances(),
        this.registration.readAnew(),
      ]);
    } catch (error) {
      practice.switch('on');
      throw error;
    }
    practice.switch('off');
    practice.practiceEndedEvent.dispatch();
    this.tourGeofences.updateGeoFencing();
  }

  async fetchRealTours(sync = false): Promise<void> {
    await this.changing;
    if (this.practice.isTrainingModeEnabled()) return;
    await this.askForRegistration().catch((error) => {
      if (failsForAll(error)) throw error;
      ignoreError(error);
    });
    if (!this.registration.getComObj().comId) return;
    const tours = await this.tourRequests.requestGroupageServerData(sync);
    await this.serverProcessings.markStillOpen(tours.process());
    // It is repeated by itself.
    this.messenger.requestMessengerUpdate(sync, 'messengerUpdateResult').catch(ignoreError);
  }

  private readSetting(): boolean {
    // Else a text that says "false" would keep every check from the back-end.
    return String(this.mdSettings.getSettings('core.backendCommunication.trainingMode')) === 'true';
  }

  /** What the driver has entered, and what is not on its way to the back-end yet. */
  private async hasRealWork(): Promise<boolean> {
    if (this.practice.isTrainingModeEnabled()) return false;
    if (this.officeChanges.isAnyLeft() || (await this.hasUnfinishedCheck())) return true;
    const [from, to] = [moment().subtract(...LONGEST_BREAK), moment().add(...LONGEST_BREAK)];
    return this.repository.hasUnsentWork(from, to);
  }

  /** The phone may have ended the app during a check, which goes on when the driver comes back to his vehicle. */
  private async hasUnfinishedCheck(): Promise<boolean> {
    return readUnfinished(await this.texts.load(UNFINISHED_CHECK)).length > 0;
  }

  /** Dispatchers may have changed it meanwhile. */
  private async askForRegistration(): Promise<void> {
    const { registration } = this;
    await registration.requestCurrentRegistration();
    // The question makes the back-end forget how the box calls its vehicle.
    if (registration.getVehicleSymbolicName()) await registration.verifyRegistration();
  }
}
