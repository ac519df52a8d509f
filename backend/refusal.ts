/** Thrown by an operation that refuses a request. */
export class Refusal extends Error {
  constructor(
    readonly statusName: string,
    message = '',
    /** Further members of `ResponseData`, such as `AuthenticationError`. */
    readonly details: object = {},
  ) {
    super(message);
  }
}

export const invalid = (sentence: string) => new Refusal('InvalidData', sentence);

export const notFound = (name: string) => invalid(`There is no ${name}`);
