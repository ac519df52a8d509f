import { type DateTime, moment, parseDateTime } from '../../core/date';
import { WebServiceError } from '../../core/errors';
import { hasEntries } from '../../core/fields';
import { waitAtMost } from '../../core/waitAtMost';
import { Registration } from '../../model/data/registrationRecord';
import { Vehicle } from '../../model/data/vehicle';
import { VehicleCheckResult } from '../../model/data/vehicleCheckResult';
import type { Model } from '../../model/model';
import { isRestored } from '../check/checkMarks';
import type { VehicleCheckVm } from '../vehicleCheckVm';
import { type DamageReport, type ReportedCheck, readReportedDamage } from './damageReport';

/** The back-end's data about a vehicle, as far as a check reads it. */
export interface VehicleInfos {
  vehicleNo?: string;
  operatingHours?: number;
}

/**
 * The maximum time in milliseconds to wait for the damage report. A bad network can delay answers for minutes, and the
 * check can begin without them.
 */
const DAMAGE_REPORT_TIMEOUT = 10_000;

async function requestVehicleInfos(model: Model, vehicleNo?: string): Promise<VehicleInfos | null> {
  if (!vehicleNo) return null;
  const vehicle = Object.assign(new Vehicle(), { vehicleNo });
  return model.requestCurrentVehicleInfos(false, vehicle, false, true);
}

/** Damages of earlier checks, which are added to new checks until they are repaired. */
export const earlierDamages = {
  /** Whether the check has the latest reports of all entered vehicles. */
  isReported(): boolean {
    return this.damageReport() && this._defects.isReported();
  },

  /**
   * Shows the recorded defects in the check list. It only discards the old tree: the next read builds a new one, with
   * the marks of these defects.
   */
  _showRecorded(): void {
    this.status = null;
    this.damageReport(this._elements().some(({ status }) => status().some(isRestored)));
  },

  /**
   * Requests the open damages from the back-end and adds them to the check.
   *
   * @param numbers the numbers of a vehicle and its trailer, in this order, or of a loading unit. Without them, the
   *   registered vehicle and trailer are used.
   * @param elementType "LOADING_UNIT" for a loading unit
   * @returns false if there is no report
   */
  async getDamageReport(
    includesImages?: boolean,
    numbers?: string[],
    elementType?: string,
  ): Promise<boolean> {
    const roles = numbers ?? [this.registration.getVehicleNo(), this.registration.getTrailerNo()];
    const asked = roles.filter(Boolean);
    if (!asked.length) return false;
    const [vehicleNo, trailerNo, loadingUnitNo] = elementType === 'LOADING_UNIT' ? ['', '', roles[0]] : roles;
    const known: { report: DamageReport; infos?: VehicleInfos | null } = { report: {} };
    const ask = async () => {
      known.report = await this.model.getVehicleCheckDamageReport(asked, includesImages, elementType);
      if (hasEntries(known.report)) known.infos = await requestVehicleInfos(this.model, vehicleNo);
    };
    const asking = ask().catch((error: unknown) => {
      if (!(error instanceof WebServiceError)) throw error;
    });
    await waitAtMost(DAMAGE_REPORT_TIMEOUT, asking, undefined);
    const { report, infos } = known;
    if (!hasEntries(report)) return false;
    if (infos) this.vehicleInfos(infos);
    this.restoreVehicleCheckFromDamageReport(report, vehicleNo, trailerNo, loadingUnitNo);
    return true;
  },

  async getCurrentVehicleInfos(vehicleNo?: string): Promise<boolean> {
    const infos = await requestVehicleInfos(this.model, vehicleNo);
    if (infos) this.vehicleInfos(infos);
    return !!infos;
  },

  async getLastVehicleStatus(vehicleNos: string | string[]): Promise<boolean> {
    const status = await this.model.requestLastVehicleStatus(vehicleNos, false);
    if (status) this.lastVehicleStatus(status);
    return !!status;
  },

  /**
   * Adds the damages of a report to the check. By default, the numbers are taken from the vehicles that are checked.
   */
  restoreVehicleCheckFromDamageReport(
    report: DamageReport,
    vehicleNo?: string,
    trailerNo?: string,
    loadingUnitNo?: string,
  ): boolean {
    if (this.useForUnregisteredVehicle() && !this.registration.keepsVehicle()) this._resetVehicleCheck();
    const { truck, trailer } = this._vehicles();
    const numbers = {
      truck: vehicleNo || truck?.vehicleNo,
      trailer: trailerNo || trailer?.vehicleNo,
      loadingUnit: loadingUnitNo ?? this.loadingUnitNumber(),
    };
    const lastCheck = numbers.truck && report.LastVehicleCheck?.[numbers.truck];
    if (lastCheck) this._applyLastCheck(lastCheck, numbers.truck!);

    let isRestored = false;
    const entered = this._enteredNumbers();
    for (const [vehicleType, number] of Object.entries(numbers)) {
      if (!number) continue;
      const damages = (report.DamageStatusReport?.[number] ?? []).map(readReportedDamage);
      if (this._defects.applyReport(vehicleType, entered[vehicleType] || number, damages)) isRestored = true;
    }
    if (isRestored) this.damageReport(true);
    return isRestored;
  },

  _applyLastCheck({ DateTime, Value, Text, AddInfo = {} }: ReportedCheck, vehicleNo: string): void {
    const vehicle = AddInfo.VehicleList?.[0];
    if (!vehicle) return;
    if (vehicle.OperatingHours)
      this.lastOperatingHours(String(moment.duration(vehicle.OperatingHours).asHours()));
    if (AddInfo.Origin) {
      const origin = this.webServiceMapper.map(AddInfo.Origin, new Registration(), 'registration');
      this.lastOrigin(origin);
      this.setLastOriginFromVehicleCheck(origin);
    }
    if (vehicle.StatusList?.length) {
      this.lastVehicleCheckStatusTime = parseDateTime(DateTime);
      this.setLastVehicleCheckTimeFromServer(this.lastVehicleCheckStatusTime);
      this.lastVehicleCheckStatus = Value || Text || '';
    }
    if (AddInfo.Origin) this.setLastVehicleCheckDoneFromServer(vehicleNo);
  },

  /** Starts the check again, without any entries. */
  _resetVehicleCheck(): void {
    this.setData(new VehicleCheckResult());
    this._reloadLists();
    this._current.discard();
    this._defects.forgetReports();
    this.currentVehicleTypeObject = {};
  },

  getLastVehicleCheck(): ReturnType<Model['getLastVehicleCheck']> {
    return this.model.getLastVehicleCheck();
  },

  getLastVehicleCheckDoneFromServer(): ReturnType<Model['getLastVehicleCheckDoneFromServer']> {
    return this.model.getLastVehicleCheckDoneFromServer();
  },

  setLastVehicleCheckDoneFromServer(vehicleNo: string): boolean {
    return this.model.setLastVehicleCheckDoneFromServer(vehicleNo);
  },

  getLastOriginFromVehicleCheck(): Registration | undefined {
    return this.model.getLastOriginFromVehicleCheck();
  },

  setLastOriginFromVehicleCheck(origin?: Registration): void {
    this.model.setLastOriginFromVehicleCheck(origin);
  },

  getLastVehicleCheckTimeFromServer(): DateTime | undefined {
    return this.model.getLastVehicleCheckTimeFromServer();
  },

  setLastVehicleCheckTimeFromServer(time?: DateTime): void {
    this.model.setLastVehicleCheckTimeFromServer(time);
  },
} satisfies ThisType<VehicleCheckVm>;
