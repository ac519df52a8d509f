/** What the back-end can do. Each operation is named by service path and method, as in its address. */
import type { IncomingHttpHeaders } from 'node:http';
import { reportDamages, type VehicleCheck } from './damageReport';
import type { Devices } from './devices';
import type { Dispatcher } from './dispatcher';
import { masterData } from './masterData';
import type { ReceivedChecks } from './receivedChecks';
import { samples } from './samples';
import { tourReads } from './tourReads';

export interface ServiceRequest {
  /** Such as "VehicleCheck/json/SetVehicleCheckResultList". */
  operation: string;
  // biome-ignore lint/suspicious/noExplicitAny: each operation has parameters of its own
  parameters: any;
  headers: IncomingHttpHeaders;
}

/** What the back-end remembers as long as it runs. */
export interface BackendState {
  readonly devices: Devices;
  readonly dispatcher: Dispatcher;
  /** The results of vehicle checks, each once. */
  readonly vehicleChecks: VehicleCheck[];
  /** Where people can read them. */
  readonly receivedChecks?: ReceivedChecks;
}

/** Gives what stands beside the envelope of the answer, mostly a `Result`. */
export type Operation = (request: ServiceRequest, state: BackendState) => object | Promise<object>;

/** Thrown by an operation that does not do what it was asked for. */
export class Refusal extends Error {
  constructor(
    readonly statusName: string,
    message = '',
    /** More for `ResponseData`, such as `AuthenticationError`. */
    readonly details: object = {},
  ) {
    super(message);
  }
}

/** What it takes without doing anything with it, or knows nothing about. */
const accepted = [
  'Registration/json/SetDeviceLocked',
  'DeviceConfig/json/SetQoreDeviceInfo',
  'Reporting/json/InsertLeanReport',
  'Reporting/json/InsertLeanDeviceStats',
  'Reporting/json/SaveFailedWebserviceCall',
  'Mdm/json/SaveFile',
  'ItemCheck/json/SetItemCheckResultList',
  'VehicleStatus/json/SetVehicleStatusList',
  'DeviceCombinationRecognition/json/SetCoupleStateWithNos',
  'Activities/json/SetActivityStatus',
  'DeviceReassignment/json/SetDeviceReassignmentStatus',
  'DeviceCombinationRecognition/json/GetLastCoupleStateOfVehicle',
  'MasterData/json/GetCurrentVehicleInfos',
  'MasterData/json/GetDddDriverEventMasterData',
  'VehicleStatus/json/GetLastVehicleStatus',
];

export const operations: Record<string, Operation> = {
  ...Object.fromEntries(accepted.map((name) => [name, () => ({})])),
  ...masterData,
  ...samples,
  ...tourReads,
  'Auth/json/Heartbeat': () => ({}),
  'Auth/json/ImportPublicKey': ({ parameters }, { devices }) => {
    devices.importPublicKey(parameters.Reqdata.Jwk);
    return {};
  },
  'Registration/json/RegisterToDevice': ({ parameters }, { devices }) => ({
    Result: devices.register(parameters.Reqdata),
  }),
  'Registration/json/UnRegisterToDevice': ({ parameters }, { devices }) => {
    devices.unregister(parameters.Reqdata);
    return {};
  },
  'VehicleCheck/json/SetVehicleCheckResultList': async (
    { parameters },
    { vehicleChecks, receivedChecks },
  ) => {
    const checks: VehicleCheck[] = parameters.Reqdata.VehicleCheckList.VehicleCheckResultElement;
    for (const check of checks) await receivedChecks?.keep(check);
    vehicleChecks.push(...checks);
    return {};
  },
  'Damage/json/GetDamageStatusReport': ({ parameters }, { vehicleChecks }) => ({
    Result: reportDamages(parameters.Reqdata.Nos, vehicleChecks),
  }),
};

/** Devices whose key is not known yet may call these. */
export const openOperations = new Set(['Auth/json/ImportPublicKey']);
