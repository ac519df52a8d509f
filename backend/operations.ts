/** What the back-end can do. Each operation is named by service path and method, as in its address. */

export interface ServiceRequest {
  /** Such as "VehicleCheck/json/SetVehicleCheckResultList". */
  operation: string;
  // biome-ignore lint/suspicious/noExplicitAny: each operation has parameters of its own
  parameters: any;
  authorization?: string;
}

/** Gives what stands beside the envelope of the answer, mostly a `Result`. */
export type Operation = (request: ServiceRequest) => object | Promise<object>;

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

export const operations: Record<string, Operation> = {};
