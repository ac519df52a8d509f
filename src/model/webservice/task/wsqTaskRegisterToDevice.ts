import type { DateTime } from '../../../core/date';
import { Inject } from '../../../core/dependencyInjection';
import { ignoreError } from '../../../core/ignoreError';
import { WebServiceMapper } from '../../../core/objectMapper';
import type { ComObject } from '../../data/comObject';
import type { GeoPosition } from '../../data/geoPosition';
import type { ItemsAtRequest } from '../../registration/editableItems';
import { Registration } from '../../registration/registration';
import { isFinalRefusal } from '../../sending/requestFailure';
import { api } from '../api';
import type { DeviceItems } from '../requests/deviceRegistration';
import { createDeviceRequest } from './deviceRequest';
import { type RegistrationAnswer, readRegistrationAnswer } from './registrationAnswer';
import { IncompleteAnswerError, RequestTask, type StoredRequest, TaskType } from './wsqTask';

type Text = string | null;
export interface RegisterParameters {
  params: StoredRequest;
  /** Row id of the stored registration. */
  dbId: number;
  /**
   * The items that the device had when it made the request. Items that have changed since then are newer than the
   * answer, so they stay.
   */
  asked?: ItemsAtRequest;
  /**
   * Whether the office has asked for the registration. The answer is then ignored during a check, and requested again
   * after it.
   */
  isByOffice?: boolean;
}

const sampleFleet = {
  BranchNo: '46',
  Name: 'Fahrzeug-Pool 1',
  Type: 'VEHICLEPOOL',
  Description: 'Fahrzeuge zum Üben',
};

const sampleDriver = (No: string, [Name1, Name2, Name3]: string[]) => ({
  No,
  CardNo: No,
  Type: 'Tag',
  Address: { Name1, Name2, Name3 },
  PreferredLanguage: 'de',
});

/** Registers a device with its vehicle, driver and other items. Returns the back-end's data about these. */
export class RegisterToDeviceTask extends RequestTask<RegistrationAnswer> {
  @Inject(() => Registration) readonly registration!: Registration;
  @Inject(() => WebServiceMapper) readonly objectMapper!: WebServiceMapper;
  declare readonly parameters: RegisterParameters;

  constructor(parameters: RegisterParameters, uniqueRequestId?: string) {
    super(TaskType.RegisterToDevice, parameters, uniqueRequestId);
  }

  /** @param dbId row id of the stored registration */
  static register(dbId: number, time: DateTime, items: DeviceItems): RegisterToDeviceTask {
    return new RegisterToDeviceTask({ params: createDeviceRequest(time, items, true), dbId });
  }

  /** Does the same as `register`, for other apps of the family, which pass the items in this order. */
  static create(
    dbId: number,
    time: DateTime,
    uniqueDeviceId: string,
    deviceNo: string,
    vehicleNo?: Text,
    vehicleRegNo?: Text,
    driverNo?: Text,
    driverName?: Text,
    driverPhone?: Text,
    coDriverNo?: Text,
    subcontractorNo?: Text,
    userName?: Text,
    comObj?: ComObject | null,
    vehicleSymbolicName?: Text,
    position?: GeoPosition | null,
  ): RegisterToDeviceTask {
    const vehicle = { vehicleNo, vehicleRegNo, vehicleSymbolicName };
    const drivers = { driverNo, driverName, driverPhone, coDriverNo };
    const others = { subcontractorNo, userName, comObj, position };
    const items = { uniqueDeviceId, deviceNo, ...vehicle, ...drivers, ...others };
    return RegisterToDeviceTask.register(dbId, time, items);
  }

  async execute(): Promise<RegistrationAnswer> {
    const { Result } = await this.send(api.Registration.RegisterToDevice);
    if (!Result) throw new IncompleteAnswerError('Invalid server response; Missing Result');
    const answer = readRegistrationAnswer(Result, this.objectMapper);
    // Not awaited, because it may wait for requests that are only sent after this run.
    if (!this.isSync) this.registration.applyQueuedAnswer(answer, this.parameters).catch(ignoreError);
    return answer;
  }

  /**
   * The back-end would refuse the same vehicle or driver again, so later registrations do not wait for more attempts.
   */
  override isRetryUseless(error: unknown): boolean {
    return isFinalRefusal(error);
  }

  override async executeTrainingMode(): Promise<RegistrationAnswer> {
    const { Vehicle, Driver, CoDriver } = this.parameters.params.Reqdata;
    const result = {
      Vehicle: Vehicle && { ...Vehicle, Type: 'LKW', Fleets: [sampleFleet] },
      Driver: Driver && sampleDriver(Driver.No, ['Erika', 'Anna', 'Muster']),
      CoDriver: CoDriver && sampleDriver(CoDriver.No, ['Max', 'Otto', 'Muster']),
    };
    return readRegistrationAnswer(result, this.objectMapper);
  }
}
