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

export const invalid = (sentence: string) => new Refusal('InvalidData', sentence);

export const notFound = (name: string) => invalid(`There is no ${name}`);
