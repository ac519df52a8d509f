import { type DateTime, moment, parseDateTime } from '../../../core/date';
import { isTruthy, keep } from '../../../core/fields';
import { listOf, type OneOrMore } from '../../../core/oneOrMore';
import { CoupleState } from '../../data/coupleState';
import type { Vehicle } from '../../data/vehicle';
import { api } from '../api';
import { fill } from '../registered';
import type { WebService } from '../webservice';

/** The latest data of a vehicle at the back-end. Unknown numbers are 0. */
export interface CurrentVehicleInfos {
  vehicleNo: string;
  fuelLevel: number;
  mileage: number;
  telematicsTime: DateTime;
  totalFuelUsed: number;
  totalGasUsed: number;
  operatingHours: number;
  /** The result of the last vehicle check. */
  operationalSafety: { timestamp: string; user: string; value: string };
}

export interface LastVehicleStatus {
  vehicleNo: string;
  statusValue: string;
  statusText: string;
}

/** Operations for data of vehicles and of the units that are coupled to them. */
export const vehicles = {
  /** Returns null for a vehicle that the back-end does not know. */
  async getCurrentVehicleInfos(
    vehicle: Pick<Vehicle, 'vehicleNo'> & Partial<Vehicle>,
    withPosition = false,
    withUserName = false,
  ): Promise<CurrentVehicleInfos | null> {
    const Reqdata = {
      IncludeGeoPosition: withPosition,
      IncludeOperationalSafetyUsername: withUserName,
      Vehicle: {
        No: vehicle.vehicleNo,
        Group: 'TRUCK',
        ...keep(isTruthy, { Type: vehicle.vehicleType, RegistrationNo: vehicle.vehicleRegNo }),
      },
    };
    const { Result } = await this.client.request(api.MasterData.GetCurrentVehicleInfos, { Reqdata });
    if (!Result) return null;
    return {
      vehicleNo: Result.VehicleNo ?? '',
      fuelLevel: Result.FuelLevel ?? 0,
      mileage: Result.Mileage ?? 0,
      telematicsTime: Result.TelematicsTime ? parseDateTime(Result.TelematicsTime) : moment(),
      totalFuelUsed: Result.TotalFuelUsed ?? 0,
      totalGasUsed: Result.TotalGasUsed ?? 0,
      operatingHours: moment.duration(Result.OperatingHours).asHours(),
      operationalSafety: fill({ timestamp: '', user: '', value: '' }, Result.OperationalSafety, {
        timestamp: 'Timestamp',
        user: 'Username',
        value: 'Value',
      }),
    };
  },

  /** Returns the status of the first vehicle that has one, or null. */
  async getLastVehicleStatus(vehicleNos: OneOrMore<string>): Promise<LastVehicleStatus | null> {
    const Reqdata = { VehicleNos: listOf(vehicleNos) };
    const { Result } = await this.client.request(api.VehicleStatus.GetLastVehicleStatus, { Reqdata });
    if (!Result?.length) return null;
    return fill({ vehicleNo: '', statusValue: '', statusText: '' }, Result[0], {
      vehicleNo: 'AddInfo.Vehicle.No',
      statusValue: 'Value',
      statusText: 'Text',
    });
  },

  /**
   * Returns the damages that earlier checks have found, and the last check of each vehicle, in the form of the
   * back-end.
   *
   * @param elementType "VEHICLE" or "LOADING_UNIT"
   */
  async getVehicleCheckDamageReport(
    nos: OneOrMore<string>,
    withImages = false,
    elementType = 'VEHICLE',
  ): Promise<object> {
    if (this._trainingMode) return {};
    const Reqdata = {
      Nos: listOf(nos),
      ElementType: elementType,
      IncludeImages: withImages,
      IncludeLastVehicleCheck: true,
    };
    return (await this.client.request(api.Damage.GetDamageStatusReport, { Reqdata })).Result ?? {};
  },

  async getLastCoupleState(vehicleNo: string): Promise<CoupleState> {
    const state = new CoupleState();
    if (this._trainingMode) return state;
    const operation = api.DeviceCombinationRecognition.GetLastCoupleStateOfVehicle;
    const { Response } = await this.client.request(operation, { Reqdata: { VehicleNo: vehicleNo } });
    const known = Response?.CoupleState;
    state.conflicts = known?.Conflicts ?? [];
    fill(state.loadingUnit1, known, { loadingUnitNo: 'LoadingUnitNo1' });
    fill(state.loadingUnit2, known, { loadingUnitNo: 'LoadingUnitNo2' });
    return fill(state, known, {
      fromTime: 'FromTime',
      toTime: 'ToTime',
      vehicleNo: 'VehicleNo1',
      trailerNo: 'VehicleNo2',
    });
  },
} satisfies ThisType<WebService>;
