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
