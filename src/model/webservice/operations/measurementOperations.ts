import { isTruthy, keep } from '../../../core/fields';
import { listOf, type OneOrMore } from '../../../core/oneOrMore';
import { api } from '../api';
import { type MeasuredChamber, type MeasuredSensor, readChambers, readSensorAlarms } from '../chamberSensors';
import type { WebService } from '../webservice';

/** Operations for temperatures and other values that are measured in vehicles. */
export const measurements = {
  /**
   * Returns the values of the period, or only the latest ones if no time is given.
   *
   * @param vehicles in the form of the back-end, like the sensors below
   * @param fromTime ISO 8601, like `toTime`
   */
  async getTemperatureData(
    vehicles: readonly object[],
    measuringTypes?: readonly string[] | null,
    fromTime?: string | null,
    toTime?: string | null,
  ): Promise<MeasuredChamber[]> {
    if (this._trainingMode)
      return this._mapMeasurementData(this.mdTrainingData.getTemperatureData()?.data?.Result?.Chamber, true);
    const Reqdata = {
      GetOnlyCurrentValue: !fromTime && !toTime,
      Vehicles: vehicles,
      ...keep(isTruthy, { MeasuringTypes: measuringTypes, FromTime: fromTime, ToTime: toTime }),
    };
    const { Result } = await this.client.request(api.MeasuringData.GetMeasuringData, { Reqdata });
    return this._mapMeasurementData(Result?.Chamber);
  },

  async getSensorAlarms(
    sensors: readonly object[],
    lastRequestTime?: string | null,
  ): Promise<MeasuredSensor[]> {
    const Reqdata = { Sensors: sensors, ...keep(isTruthy, { LastRequestTime: lastRequestTime }) };
    const answer = await this.client.request(api.MeasuringData.GetSensorAlarms, { Reqdata });
    return this.mapSensorAlarm(answer.Sensors);
  },

  async sendReceivedSensorAlarms(alarmIds: OneOrMore<number>): Promise<void> {
    const Reqdata = { AlarmIds: listOf(alarmIds) };
    await this.client.request(api.MeasuringData.ReceivedSensorAlarms, { Reqdata });
  },

  _mapMeasurementData: readChambers,
  mapSensorAlarm: readSensorAlarms,
} satisfies ThisType<WebService>;
