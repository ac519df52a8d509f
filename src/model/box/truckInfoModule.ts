import { type DateTime, moment } from '../../core/date';
import { Container, Inject, Service } from '../../core/dependencyInjection';
import { ignoreError } from '../../core/ignoreError';
import { type LongTimer, startLongTimer } from '../../core/longTimer';
import { Signal } from '../../core/signal';
import { Bluetooth } from '../../device/bluetooth';
import { Reporting, ReportingLevel } from '../../device/reporting';
import { MdSettings } from '../../masterData/mdSettings';
import type { GeoPosition } from '../data/geoPosition';
import { GeoModule } from '../positions/geoModule';
import { Registration } from '../registration/registration';
import type { CurrentVehicleInfos } from '../webservice/operations/vehicleOperations';

/** The parts of the back-end's answer that are used. */
export type TruckInfos = Pick<
  CurrentVehicleInfos,
  'telematicsTime' | 'fuelLevel' | 'mileage' | 'totalFuelUsed' | 'totalGasUsed'
>;

export interface TruckInfoModel {
  requestCurrentVehicleInfos(): Promise<TruckInfos | null>;
}

/** Values whose changes are reported to listeners. */
interface Followed {
  mileage: number;
  fuelConsumption: number | undefined;
  gasConsumption: number | undefined;
  fuelLevel: number | undefined;
  driver: string | undefined;
  coDriver: string | undefined;
}
/** Data of the vehicle's box, or of the back-end. Times are in Unix seconds, and -1 means "unknown". */
interface BoxRecord extends Partial<Followed> {
  tachoTime: number | null;
  workingState: number;
  workingStateTime: number;
  mileage: number;
  vin?: string;
  /** A `RegistrationType`. */
  sourceType?: string;
}

type Consumption = 'fuelConsumption' | 'gasConsumption' | 'fuelLevel';

const UNKNOWN = -1;
const DRIVING_STATES = [1, 3];
const MINUTE = 60_000;

const initialValues = () => ({
  ...({ mileage: 0, fuelConsumption: 0, gasConsumption: 0, fuelLevel: 0 } as Followed),
  tachoTime: undefined as DateTime | undefined,
  workingState: 0,
  workingStateTime: undefined as DateTime | undefined,
  vin: '',
  vrn: '',
});

/** Keeps the latest data of the vehicle, from its box or from the back-end. */
@Service()
export class TruckInfoModule {
  @Inject(() => Registration) private readonly registration!: Registration;
  @Inject(() => MdSettings) private readonly mdSettings!: MdSettings;
  @Inject(() => Bluetooth) private readonly bluetooth!: Bluetooth;
  @Inject(() => Reporting) private readonly reporting!: Reporting;
  @Inject(() => GeoModule) private readonly geoModule!: GeoModule;

  private readonly drivingState = new Signal<[time: DateTime, position: GeoPosition, drivingState: 0 | 1]>();
  readonly addDrivingStateChangedListener = this.drivingState.add;
  readonly removeDrivingStateChangedListener = this.drivingState.remove;

  private readonly changes: { [Name in keyof Followed]: Signal<[value: Followed[Name]]> } = {
    mileage: new Signal(),
    fuelConsumption: new Signal(),
    gasConsumption: new Signal(),
    fuelLevel: new Signal(),
    driver: new Signal(),
    coDriver: new Signal(),
  };
  readonly addMileageListener = this.changes.mileage.add;
  readonly removeMileageListener = this.changes.mileage.remove;
  readonly addFuelConsumptionListener = this.changes.fuelConsumption.add;
  readonly removeFuelConsumptionListener = this.changes.fuelConsumption.remove;
  readonly addGasConsumptionListener = this.changes.gasConsumption.add;
  readonly removeGasConsumptionListener = this.changes.gasConsumption.remove;
  readonly addFuelLevelListener = this.changes.fuelLevel.add;
  readonly removeFuelLevelListener = this.changes.fuelLevel.remove;
  readonly addDriverListener = this.changes.driver.add;
  readonly removeDriverListener = this.changes.driver.remove;
  readonly addCoDriverListener = this.changes.coDriver.add;
  readonly removeCoDriverListener = this.changes.coDriver.remove;

  private model!: TruckInfoModel;
  private values = initialValues();
  private sourceType = '';
  /** Number or identification number of the vehicle to which the values belong. Empty if it is unknown. */
  private vehicle = '';
  /** Whether a record of the registered vehicle has arrived. */
  private isCurrent = false;
  private pollTimer?: LongTimer;

  readonly isAvailable = () => this.isCurrent;
  readonly getLastMileage = () => this.values.mileage;
  readonly getLastFuelConsumption = () => this.values.fuelConsumption;
  readonly getLastGasConsumption = () => this.values.gasConsumption;
  readonly getLastFuelLevel = () => this.values.fuelLevel;
  readonly getLastDriver = () => this.values.driver;
  readonly getLastCoDriver = () => this.values.coDriver;
  readonly getLastTachoTime = () => this.values.tachoTime;
  readonly getCurrentWorkingState = () => this.values.workingState;
  readonly getCurrentWorkingStateTime = () => this.values.workingStateTime;
  readonly getVin = () => this.values.vin;
  readonly getVrn = () => this.values.vrn;
  readonly getDravikType = () => this.sourceType;

  /** These getters return null until a record of the registered vehicle has arrived. */
  readonly currentMileage = () => this.current(this.values.mileage);
  readonly currentFuelConsumption = () => this.current(this.values.fuelConsumption);
  readonly currentGasConsumption = () => this.current(this.values.gasConsumption);
  readonly currentFuelLevel = () => this.current(this.values.fuelLevel);
  readonly currentDriver = () => this.current(this.values.driver);
  readonly currentCoDriver = () => this.current(this.values.coDriver);

  // These functions set single values. Listeners are called for each mileage, but for other values only if they have
  // changed.
  readonly setMileage = (mileage: number) => this.set('mileage', mileage);
  readonly setFuelConsumption = (value?: number) => this.updateConsumption('fuelConsumption', value);
  readonly setGasConsumption = (value?: number) => this.updateConsumption('gasConsumption', value);
  readonly setFuelLevel = (value?: number) => this.updateConsumption('fuelLevel', value);
  readonly setDriver = (cardNo?: string) => this.change('driver', cardNo);
  readonly setCoDriver = (cardNo?: string) => this.change('coDriver', cardNo);

  constructor() {
    Container.fillInjectionsOf(this);
  }

  initialize(model: TruckInfoModel): void {
    this.model = model;
    this.bluetooth.addEisChannelDataListener(this.onNewZKData, this);
    this.bluetooth.addTruckDataAvailableListener((vin, vrn) => {
      Object.assign(this.values, { vin, vrn });
    });
    this.startTimerForInvalidMileageData();
  }

  /**
   * Applies data of the box (`EisChannelData`). They never contain `vin`, `sourceType` and `gasConsumption`, which only
   * some callers have.
   */
  onNewZKData(
    tachoTime: number | null,
    workingState: number,
    workingStateTime: number,
    _driverState: unknown,
    driver: string | undefined,
    _driverTime: unknown,
    _coDriverState: unknown,
    coDriver: string | undefined,
    _coDriverTime: unknown,
    mileage: number,
    fuelConsumption?: number,
    fuelLevel?: number,
    vin?: string,
    sourceType?: string,
    gasConsumption?: number,
  ): void {
    const tachograph = { tachoTime, workingState, workingStateTime, driver, coDriver };
    const engine = { mileage, fuelConsumption, gasConsumption, fuelLevel };
    this.applyRecord({ ...tachograph, ...engine, vin, sourceType });
  }

  applyRecord(record: BoxRecord): void {
    const { registration } = this;
    this.isCurrent = true;
    this.vehicle = record.vin?.trim() || registration.getVehicleNo();
    if (!this.isOfRegisteredVehicle()) this.resetTruckInfoModuleData();

    this.setWorkingState(record.workingState);
    this.setWorkingStateTime(record.workingStateTime);
    if (record.sourceType) this.sourceType = record.sourceType;
    this.updateMileage(record.mileage);
    this.setFuelConsumption(record.fuelConsumption);
    this.setFuelLevel(record.fuelLevel);
    this.setGasConsumption(record.gasConsumption);
    this.setDriver(record.driver);
    this.setCoDriver(record.coDriver);
    this.setTachoTime(record.tachoTime);
    this.dispatchDrivingStateChanged(
      this.values.workingStateTime ?? moment(),
      this.geoModule.lastPosition(),
      DRIVING_STATES.includes(record.workingState) ? 1 : 0,
    );
  }

  /** Applies the back-end's data if they are newer. */
  updateCurrentVehicleInfos(infos: TruckInfos): void {
    const { telematicsTime, fuelLevel, mileage, totalFuelUsed, totalGasUsed } = infos;
    if (!this.isOfRegisteredVehicle()) this.resetTruckInfoModuleData();
    const { tachoTime } = this.values;
    if (tachoTime && !telematicsTime.isAfter(tachoTime)) return;
    this.values.tachoTime = telematicsTime;
    this.vehicle = this.registration.getVehicleNo();
    if (fuelLevel) this.setFuelLevel(fuelLevel);
    if (mileage) this.setMileage(mileage);
    if (totalFuelUsed) this.setFuelConsumption(totalFuelUsed);
    if (totalGasUsed) this.setGasConsumption(totalGasUsed);
  }

  dispatchDrivingStateChanged(time: DateTime, position: GeoPosition, drivingState: 0 | 1): void {
    this.drivingState.dispatch(time, position, drivingState);
  }

  /** @param seconds since 1970 */
  setTachoTime(seconds: number | null): void {
    this.values.tachoTime = seconds == null ? undefined : moment.unix(seconds);
  }

  setWorkingState(state: number): void {
    this.values.workingState = state;
  }

  /** @param seconds since 1970; -1 if unknown */
  setWorkingStateTime(seconds: number): void {
    this.values.workingStateTime = seconds === UNKNOWN ? undefined : moment.unix(seconds);
  }

  /**
   * Asks the back-end for newer data from time to time, until the vehicle drives. After that, only changed settings start
   * this again.
   */
  startTimerForInvalidMileageData(): void {
    this.stopTimerForInvalidMileageData();
    const minutes = this.mdSettings.getSettings('core.dravik.validityTimeout');
    if (!(minutes > 0) || this.values.workingState !== 0) return;
    this.pollTimer = startLongTimer(() => {
      this.reporting.report(
        ReportingLevel.NORMAL,
        'communication',
        'model/truckInfoModule',
        'restartTimerForInvalidMileageData',
        `Interval in minutes: ${minutes})`,
      );
      this.model
        .requestCurrentVehicleInfos()
        .then((infos) => infos && this.updateCurrentVehicleInfos(infos))
        .catch(ignoreError);
      this.startTimerForInvalidMileageData();
    }, minutes * MINUTE);
  }

  stopTimerForInvalidMileageData(): void {
    this.pollTimer?.cancel();
  }

  resetTruckInfoModuleData(): void {
    this.values = initialValues();
    this.isCurrent = false;
  }

  /**
   * Whether the values belong to the registered vehicle. Another vehicle may have been registered since they arrived.
   */
  isOfRegisteredVehicle(): boolean {
    const { registration, vehicle } = this;
    return !vehicle || [registration.getVehicleIdentNo(), registration.getVehicleNo()].includes(vehicle);
  }

  private current<T>(value: T): T | null {
    return this.isCurrent && this.isOfRegisteredVehicle() ? value : null;
  }

  private updateMileage(mileage: number): void {
    const { mileage: last } = this.values;
    if (mileage === UNKNOWN) return;
    if (mileage < last) {
      this.reporting.report(
        ReportingLevel.NORMAL,
        'mileage',
        'model/truckInfoModule',
        'onNewZKData',
        'Warning: new mileage less than last value',
        [
          ['new mileage', mileage],
          ['last mileage', last],
        ],
      );
    }
    this.change('mileage', mileage);
  }

  private updateConsumption(name: Consumption, value?: number): void {
    if (value !== UNKNOWN) this.change(name, value);
  }

  private change<Name extends keyof Followed>(name: Name, value: Followed[Name]): void {
    if (value !== this.values[name]) this.set(name, value);
  }

  private set<Name extends keyof Followed>(name: Name, value: Followed[Name]): void {
    Object.assign(this.values, { [name]: value });
    this.changes[name].dispatch(value);
  }
}
