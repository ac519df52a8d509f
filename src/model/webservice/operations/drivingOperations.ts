import { type DateTime, moment, parseDateTime } from '../../../core/date';
import { isTruthy, keep } from '../../../core/fields';
import type { HostRecord } from '../../../core/objectSerializer';
import { DrivingStyle } from '../../data/drivingStyle';
import type { Registration } from '../../data/registrationRecord';
import { api } from '../api';
import type { WebService } from '../webservice';

/** The back-end's names for the activities of the tachograph, by their codes. */
const activityNames = ['BREAK_REST', 'AVAILABILITY', 'WORK', 'DRIVING', 'ABSENT'];

const sampleStyle = {
  ...{ distance: 1_062_110, fuelConsumption: 329.5, motionFuelConsumption: 322, driverRank: 2 },
  grades: {
    ...{ rollDistance: 6.9, brakeDistance: 10, maxSpeedDistance: 8.2, cruiseControlDistance: 0 },
    ...{ acceleratedPedalCycles: 8.6, speedCycles: 9.3, stops: 8.3, stopFuelConsumptions: 10 },
    ...{ brakeProfile: 10, engineSpeedSpeedClass: 10, total: 9.1 },
  },
};

const isoOf = (time?: DateTime | string | null): string =>
  typeof time === 'string' ? time : (time ?? moment()).toISOString();

/** Operations for drive times, driving styles and driving licences. */
export const driving = {
  /** Returns null if the back-end has no data for the period. */
  async getDrivingStyle(
    vehicleNo: string,
    driverNo: string,
    period: { from: DateTime; to: DateTime },
  ): Promise<DrivingStyle | null> {
    const style = new DrivingStyle();
    if (this._trainingMode)
      return Object.assign(style, { period }, { ...sampleStyle, grades: { ...sampleStyle.grades } });
    const Reqdata = {
      Period: { From: period.from, To: period.to },
      DriverNo: driverNo,
      VehicleNo: vehicleNo,
    };
    const { Result } = await this.client.request(api.DrivingStyle.GetDrivingStyle, { Reqdata });
    return Result ? this.objectMapper.map(Result, style, 'drivingStyle') : null;
  },

  /** Returns the estimated drive time as the back-end sends it, in the form that older vehicle boxes use. */
  async getDriveTime(
    driverCardNo: string,
    activity: number,
    time?: DateTime | string | null,
  ): Promise<HostRecord | undefined> {
    if (this._trainingMode) return this.getSampleDriveTime(driverCardNo, activity, time);
    const body = { DriverCardNo: driverCardNo, ...keep(isTruthy, { Timestamp: time }) };
    return (await this.client.request(api.DrivingTime.GetEstimatedDrivingTime, body)).Result;
  },

  /**
   * Returns a record with the estimated drive time: either in the member `EstimatedDrivingTime`, or in the older form
   * of `getDriveTime`, in the member `OldEstimatedDrivingTime`.
   */
  async getDriveTimeForQorE(
    driverCardNo: string,
    activity: number,
    time?: DateTime | string | null,
  ): Promise<HostRecord | undefined> {
    if (!this._trainingMode) {
      const Reqdata = { DriverCardNo: driverCardNo, ...keep(isTruthy, { Timestamp: time }) };
      return (await this.client.request(api.Ddd.GetEstimatedDrivingTime, { Reqdata })).Response;
    }
    const sample = this.mdTrainingData.getDriveTimeDataForQorE()?.Response;
    if (!sample?.EstimatedDrivingTime) {
      const older = this.getSampleDriveTime(driverCardNo, activity, time);
      return older && { OldEstimatedDrivingTime: older };
    }
    const { Driver } = sample.EstimatedDrivingTime;
    return {
      ...sample,
      EstimatedDrivingTime: {
        ...sample.EstimatedDrivingTime,
        ...(Driver?.CardNo && { Driver: { ...Driver, CardNo: driverCardNo } }),
        Timestamp: isoOf(time),
        TelematicTimestamp: isoOf(time),
        CurrentActivity: activityNames[activity] ?? null,
      },
    };
  },

  getSampleDriveTime(
    driverCardNo: string,
    activity: number,
    time?: DateTime | string | null,
  ): HostRecord | undefined {
    const sample = this.mdTrainingData.getDriveTimeData()?.data?.Result;
    if (!sample) return undefined;
    return {
      ...sample,
      driver_card_no: driverCardNo,
      end_time: isoOf(time),
      change_time: isoOf(time),
      current_activity: activity,
    };
  },

  /** Returns when the driver has to show their licence again, or undefined if the back-end does not demand it. */
  async getDriverLicenseCheckTask(
    driverNo: string,
  ): Promise<{ severity: string; appointment?: DateTime } | undefined> {
    if (this._trainingMode) return undefined;
    const Reqdata = { No: driverNo };
    const { Result } = await this.client.request(api.TaskOrganizer.GetDriverLicenseCheckTask, { Reqdata });
    if (!Result) return undefined;
    const appointment = Result.Appointments?.[0]?.Appointment;
    return { severity: Result.Severity, ...(appointment && { appointment: parseDateTime(appointment) }) };
  },

  /** Returns the driver whose licence has an NFC tag with this number. The record has the form of the back-end. */
  async driverLicenseCheck(
    serialNumber: string,
    { driver }: Pick<Registration, 'driver'>,
  ): Promise<HostRecord | undefined> {
    if (this._trainingMode)
      return { No: driver.driverNo, DriverLicenseNfcSerial: serialNumber, DriverLicenseNo: serialNumber };
    const Reqdata = { NfcTag: { SerialNumber: serialNumber } };
    return (await this.client.request(api.TaskOrganizer.DriverLicenseCheck, { Reqdata })).Response?.Driver;
  },
} satisfies ThisType<WebService>;
