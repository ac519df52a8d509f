import type { IncomingHttpHeaders } from 'node:http';
import type { VehicleCheck } from './damageReport';
import type { Devices } from './devices';
import type { Dispatcher } from './dispatcher';
import type { Mailbox } from './mailbox';
import type { ReceivedChecks } from './receivedChecks';
import type { ReceivedTracks } from './receivedTracks';
import type { Reports } from './reports';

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
  readonly reports: Reports;
  readonly mailbox: Mailbox;
  /** What was moved, booked or noted, by operation. */
  readonly entries: Record<string, object[]>;
  /** Why each operation was refused last. */
  readonly refusals: Map<string, string>;
  readonly log: (line: string) => void;
  /** The results of vehicle checks, each once. */
  readonly vehicleChecks: VehicleCheck[];
  /** Where people can read them. */
  readonly receivedChecks?: ReceivedChecks;
  readonly receivedTracks?: ReceivedTracks;
}

/** Gives what stands beside the envelope of the answer, mostly a `Result`. */
export type Operation = (request: ServiceRequest, state: BackendState) => object | Promise<object>;
