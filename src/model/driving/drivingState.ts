import { Model } from '../../contracts/model';
import type { DateTime } from '../../core/date';
import { Container, Inject } from '../../core/dependencyInjection';
import { ignoreError } from '../../core/ignoreError';
import { NamedTimers } from '../../core/namedTimers';
import { Router } from '../../core/router';
import { evaluateSetting } from '../../core/settingsExpression';
import { Signal } from '../../core/signal';
import { MdSettings } from '../../masterData/mdSettings';
import type { Address } from '../data/address';
import type { Process } from '../data/task/process';
import type { Transaction } from '../data/task/transaction';
import { Activities } from '../driver/activities';
import { TaskTimers } from '../driver/taskTimers';
import { GeofenceFlags } from '../geofences/geofenceFlags';
import { logModel } from '../modelLog';
import { GeoModule } from '../positions/geoModule';
import { DRIVING_STARTED, DRIVING_STOPPED } from '../positions/trackRecorder';
import { Registration } from '../registration/registration';
import { GroupageCache } from '../tourData/groupageCache';
import { idsOf } from '../webservice/requests/activityRequest';
import { DrivingLock } from './drivingLock';

/** The source that reports whether the vehicle drives: the positions of the device, or the box. */
export interface DrivingSource {
  settings: 'geo' | 'dravik';
  /** Added to the function names in the log. */
  suffix: '' | 'D8';
  isByPositions: boolean;
  /** Whether the driver is asked for the licence during a long halt. */
  detectsHalts(settings: MdSettings): boolean;
}

export const positionSource: DrivingSource = {
  settings: 'geo',
  suffix: '',
  isByPositions: true,
  detectsHalts: () => true,
};

export const boxSource: DrivingSource = {
  settings: 'dravik',
  suffix: 'D8',
  isByPositions: false,
  detectsHalts: (settings) => settings.getSettings('driverLicenseCheck.useHaltDetectionTimeForD8'),
};

/** A change of the driving state, with the stop and the tours to which it belongs. */
export interface Change {
  state: number;
  time: DateTime;
  stopAddress?: Address;
  processLst?: Process[];
  transactionReference?: Transaction[];
}

/**
 * The code of the activity for each driving state, and how the names of its settings begin. Settings for the moment of
 * the change begin with `first`, such as "firstStopTimeActivityStatus". Settings for the time after it begin with
 * `later`, such as "stopTimeInterval".
 */
const reactions: Record<
  number,
  { activity: string; first: 'firstStopTime' | 'firstTravellingTime'; later: 'stopTime' | 'travellingTime' }
> = {
  [DRIVING_STOPPED]: { activity: 'HLT', first: 'firstStopTime', later: 'stopTime' },
  [DRIVING_STARTED]: { activity: 'DRV', first: 'firstTravellingTime', later: 'travellingTime' },
};

const FOLLOW_UP = 'drivingStateChanged';

/** Carries out what follows when the vehicle starts or stops: activities, workflows, and the lock of the screen. */
export class DrivingState {
  @Inject(() => DrivingLock) private readonly lock!: DrivingLock;
  @Inject(() => TaskTimers) private readonly taskTimers!: TaskTimers;
  @Inject(() => Activities) private readonly activities!: Activities;
  @Inject(() => GeofenceFlags) private readonly geofenceFlags!: GeofenceFlags;
  @Inject(() => GroupageCache) private readonly groupageCache!: GroupageCache;
  @Inject(() => GeoModule) private readonly geoModule!: GeoModule;
  @Inject(() => Registration) private readonly registration!: Registration;
  @Inject(() => MdSettings) private readonly mdSettings!: MdSettings;
  @Inject(() => Router) private readonly router!: Router;

  private readonly followUp = new NamedTimers();
  readonly changedEvent = new Signal();
  state = DRIVING_STOPPED;
  /** The last state that the source has reported. `state` may be different, because the settings can set it, too. */
  reportedState = DRIVING_STOPPED;
  lastHaltTime: DateTime | null = null;
  private lastBreakDetectionTime?: DateTime;
  private isLost = false;

  constructor(private readonly source: DrivingSource) {
    Container.fillInjectionsOf(this);
  }

  /** Handles a report of the source. The box often repeats the same state. */
  onReport(time: DateTime, state: number): void {
    const isChanged = state !== this.state || state !== this.reportedState;
    this.reportedState = state;
    const isBack = this.isLost && state === DRIVING_STARTED;
    this.isLost = false;
    if (isChanged) this.change(time, state);
    if (!this.lock.isOn() || (isChanged && state === DRIVING_STOPPED)) this.lock.release();
    else if (isChanged || isBack) this.lock.lock(this.source.isByPositions);
  }

  /**
   * Called when the source is no longer connected. If it is connected again and reports that the vehicle drives, the
   * screen is locked again.
   */
  onSourceLost(): void {
    this.isLost = true;
  }

  /** Stops the timer of the present state. Returns whether it was running. */
  stopFollowUp(): boolean {
    return this.followUp.stop(FOLLOW_UP);
  }

  private get settings() {
    return this.mdSettings.getSettings('core')[this.source.settings];
  }

  private change(time: DateTime, state: number): void {
    if (state === DRIVING_STARTED) this.taskTimers.stopDrvLicenseCheckHaltDetectTimer();
    else {
      this.lastHaltTime = time;
      if (this.registration.getDriverId() && this.source.detectsHalts(this.mdSettings))
        this.taskTimers.startDrvLicenseCheckHaltDetectTimer();
    }
    const change: Change = { state, time, processLst: this.findProcesses(), ...this.findStop(state) };
    if (state === DRIVING_STOPPED) this.lastBreakDetectionTime = time;
    this.saveFirstActivity(change);
    this.planFollowUp(change);
    this.set(change);
  }

  /**
   * Sets the state, and opens the workflow that follows a change. The settings can call this, too.
   *
   * @returns the state
   */
  set(change: Change): number {
    if (change.state !== this.state) {
      this.state = change.state;
      this.changedEvent.dispatch();
      this.follow(this.settings.drivingStateChanged.followWorkflow, change);
    }
    return this.state;
  }

  private findProcesses(): Process[] | undefined {
    if (this.settings.generateProcessReferences !== true) return undefined;
    const processes = this.groupageCache.getData(['pro'], 'pro', { toTime: false }).process();
    if (processes.length > 0) return processes;
    this.log('_onDrivingStateChanged', 'no stop process');
    return undefined;
  }

  /**
   * Returns the stop in whose geofence the vehicle is, or the one on which the driver has worked since the vehicle
   * stopped.
   */
  private findStop(state: number): Pick<Change, 'stopAddress' | 'transactionReference'> {
    const { generateStopAddress, generateStopReference } = this.settings;
    if (!generateStopAddress && !generateStopReference) return {};
    const { geofenceFlags, lastBreakDetectionTime } = this;
    const isAtStop = geofenceFlags.getInsideTourGeofence() || geofenceFlags.getInsideStopGeofence();
    let stop: Transaction | undefined = isAtStop ? geofenceFlags.getGeofenceTraMatchCon()[0] : undefined;
    if (!stop && state === DRIVING_STARTED && lastBreakDetectionTime?.isValid()) {
      const stops = this.groupageCache.getData(['tra'], 'tra', { toTime: false }).transaction();
      stop = stops.find(({ currentStatus }) => currentStatus.datetime?.isAfter(lastBreakDetectionTime));
      if (!stop) this.log('_onDrivingStateChanged', 'no stop address');
    }
    return {
      ...(stop && generateStopAddress && { stopAddress: stop.target.address }),
      ...(stop && generateStopReference && { transactionReference: [stop] }),
    };
  }

  private saveFirstActivity(change: Change): void {
    const { generateActivity, drivingStateChanged } = this.settings;
    const { activity, first } = reactions[change.state]!;
    const { time, stopAddress, processLst, transactionReference } = change;
    const evaluate = (text: string, inputs: object, fault: string, fallback?: object) =>
      this.evaluate('_onDrivingStateChanged', text, inputs, fault, fallback);
    const inputs = {
      state: change.state,
      stopAddress,
      processLst,
      transactionReference,
      lastDrivingStateChangedTime: time,
    };
    const text = drivingStateChanged[`${first}ActivityStatus`];
    let result = evaluate(text, inputs, 'activity Syntax: ');
    if (typeof result === 'string')
      result = evaluate('JSON.parse(result)', { result }, 'activityObject Syntax: ', {});
    const localOnly = !!result && !result.generateActivity;
    if (generateActivity) this.save(result?.activityValue || activity, change, time, localOnly);
  }

  /**
   * Starts the timer for the activity and the workflow that follow if the vehicle still drives or stands after a while.
   */
  planFollowUp(change: Change): void {
    this.stopFollowUp();
    const { state, time, stopAddress, processLst, transactionReference } = change;
    const { later } = reactions[state]!;
    const settings = this.settings.drivingStateChanged;
    const interval = settings[`${later}Interval`];
    if (!(interval > 0)) return;
    this.followUp.start(FOLLOW_UP, interval * 1000, () => {
      const text = settings[`${later}ActivityStatus`];
      const isLate = text && !settings[`${later}UseTimerStartTimeForStatusTime`];
      const lastDrivingStateChangedTime = isLate ? time.clone().add(interval, 'seconds') : time;
      if (text) {
        const inputs = {
          state,
          address: stopAddress,
          processList: processLst,
          transactionReference,
          lastDrivingStateChangedTime: time,
        };
        const functionName = 'startDrivingStateChangedTimer';
        const value = this.evaluate(functionName, text, inputs, 'activity Syntax: ');
        if (value) this.save(value, change, lastDrivingStateChangedTime);
      }
      this.follow(settings[`${later}FollowWorkflow`], change, lastDrivingStateChangedTime);
    });
  }

  private follow(followWorkflow: unknown[], change: Change, changeTime = change.time): void {
    if (followWorkflow.length === 0) return;
    const { time: _, ...circumstances } = change;
    const callParams = { followWorkflow, ...circumstances, lastDrivingStateChangedTime: changeTime };
    this.router.routeTo('followWorkflow', callParams);
  }

  private save(value: string, change: Change, time: DateTime, localOnly = false): void {
    const activity = {
      value,
      timestamp: time.toISOString(),
      geoPos: this.geoModule.currentPosition(),
      stopAddress: change.stopAddress,
      processIds: idsOf(change.processLst),
      transactionIds: idsOf(change.transactionReference),
    };
    this.activities.report(activity, { localOnly }).catch(ignoreError);
  }

  private evaluate(functionName: string, text: string, inputs: object, fault: string, fallback?: object) {
    const name = functionName + this.source.suffix;
    const reader = { tags: 'application', module: 'model/model', functionName: name, fault };
    return evaluateSetting(text, { self: Container.get(Model), ...inputs }, reader, fallback);
  }

  private log(functionName: string, text: string): void {
    logModel(functionName + this.source.suffix, text);
  }
}
