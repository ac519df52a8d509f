import type { IncomingHttpHeaders } from 'node:http';
import type { CheckFileWriter } from './checkFileWriter';
import type { VehicleCheck } from './damageReport';
import type { Devices } from './devices';
import type { Dispatcher } from './dispatcher';
import type { Mailbox } from './mailbox';
import type { Reports } from './reports';
import type { TrackFileWriter } from './trackFileWriter';

export interface ServiceRequest {
  /** The name of the operation, such as "VehicleCheck/json/SetVehicleCheckResultList". */
  operation: string;
  // biome-ignore lint/suspicious/noExplicitAny: each operation has parameters of its own
  parameters: any;
  headers: IncomingHttpHeaders;
}

/** The data that the back-end has while it runs. */
export interface BackendState {
  readonly devices: Devices;
  readonly dispatcher: Dispatcher;
  readonly reports: Reports;
  readonly mailbox: Mailbox;
  /** Recorded movements, bookings and notes, by operation. */
  readonly entries: Record<string, object[]>;
  /** The reason of the last refusal, by operation. */
  readonly refusals: Map<string, string>;
  readonly log: (line: string) => void;
  /** The results of vehicle checks, without duplicates. */
  readonly vehicleChecks: VehicleCheck[];
  /** Writes the results into readable files. */
  readonly checkFileWriter?: CheckFileWriter;
  readonly trackFileWriter?: TrackFileWriter;
}

/** Returns the content of the answer without its envelope, usually a `Result`. */
export type Operation = (request: ServiceRequest, state: BackendState) => object | Promise<object>;
