import { type Observable, observable } from 'knockout';
import { Container, Inject } from '../core/dependencyInjection';
import { DriveTime } from '../model/driveTime/driveTime';
import { type Subscriber, subscribe } from './base/subscriptions';

/** The values for pages: periods that have passed, periods that are left, and values that are shown unchanged. */
const passed = [
  'lastDrivingBreakPeriod',
  'currentDrivingPeriod',
  'dailyWorkPeriod',
  'cntOfDailyDrivingPeriods',
  'cntOfWeeklyDrvPeriods',
  'currentShiftPeriod',
  'currentWeekShiftPeriod',
] as const;
const left = [
  'nextObligatoryBreakDuration',
  'availableSectionDrivingPeriod',
  'availableDailyWorkPeriod',
  'availableDailyDrivingPeriod',
  'availableWeekDrivingPeriod',
  'availableShiftPeriod',
  'availableWeekShiftPeriod',
] as const;
const unchanged = [
  'started',
  'enabled',
  'firstName',
  'lastName',
  'availableCntOfRedDailyBreakPeriods',
  'availableCntOfPrlngDailyDrvPeriods',
  'excludeBreakFromWorkTime',
  'serverCalcBoundary',
] as const;

/** Returns the values for pages by their names. */
const read = (time: DriveTime) => ({
  ...pick(passed, (name) => time.getDurationMinutesFormat(time[name])),
  ...pick(left, (name) => time.getDurationMinutesFormat(time[name], true)),
  ...pick(unchanged, (name) => time[name]),
  currentCntOfRedDailyBreakPeriods: time.cntOfRedDailyBreakPeriods,
  currentCntOfPrlngDailyDrvPeriods: time.cntOfPrlngDailyDrvPeriods,
  currentActivityIcon: `${time.getDriveTimeIcon(time.currentActivity)} ${time.getDriveTimeActivityIconColour()}`,
  currentBreakBackgroundColour: time.getBreakBackgroundColour(),
  currentDriveSectionBackgroundColour: time.getWorkDriveColour(time.availableSectionDrivingPeriod),
  currentDailyDriveBackgroundColour: time.getWorkDriveColour(time.availableDailyDrivingPeriod),
  currentDailyWorkBackgroundColour: time.getWorkDriveColour(time.availableDailyWorkPeriod),
  currentWeekDriveBackgroundColour: time.getWorkDriveColour(time.availableWeekDrivingPeriod),
  currentShiftTimeBackgroundColour: time.getShiftColour(time.availableShiftPeriod),
  currentWeekShiftTimeBackgroundColour: time.getShiftColour(time.availableWeekShiftPeriod),
  currentReducedBreakTimeBackgroundColour: time.getReducedBreakColour(time.cntOfRedDailyBreakPeriods),
  currentExtendedDriveTimeBackgroundColour: time.getExtendedDriveColour(time.cntOfPrlngDailyDrvPeriods),
  elementsVisible: time.getVisibleState(),
  serverData: Object.entries(time.lastServerData).map(([key, value]) => ({ key, value })),
});

function pick<Name extends string, Value>(names: readonly Name[], get: (name: Name) => Value) {
  return Object.assign({}, ...names.map((name) => ({ [name]: get(name) }))) as Record<Name, Value>;
}

type Shown = ReturnType<typeof read>;

export type DriveTimeObservables = { readonly [Name in keyof Shown]: Observable<Shown[Name]> };
export interface DriveTimeVm extends DriveTimeObservables {}

/** Shows how long the driver may still drive and work, and when a rest is due. */
export class DriveTimeVm {
  @Inject(() => DriveTime) private readonly driveTime!: DriveTime;

  /** Translation key of the advice for the driver, for example what the app is waiting for. */
  readonly advice = observable('');

  constructor(baseVm: Subscriber) {
    Container.fillInjectionsOf(this);
    const values = read(this.driveTime);
    for (const [name, value] of Object.entries(values))
      Object.defineProperty(this, name, { value: observable(value), enumerable: true });
    this.advise();
    subscribe(baseVm, this.driveTime.addListener, this.driveTime.removeListener, () => this.refresh());
  }

  setHelpText(key: string): void {
    this.advice(key);
  }

  private refresh(): void {
    for (const [name, value] of Object.entries(read(this.driveTime)))
      (this[name as keyof Shown] as Observable)(value);
    this.advise();
  }

  private advise(): void {
    const { driveTime } = this;
    if (!driveTime.getVisibleState()) return;
    if (driveTime.getServerReqPending() && driveTime.getAdviceDelayReady())
      this.setHelpText('driveTimeInfo.wait4Server');
    else if (!driveTime.getSuspendMode()) this.setHelpText('driveTimeInfo.advise0');
    else if (driveTime.isFollowingBackend()) this.setHelpText('driveTimeInfo.wait4ServiceConnection');
    else this.setHelpText('driveTimeInfo.wait4TachoConnection');
  }
}
