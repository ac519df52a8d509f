/** The errors with which promises reject if the back-end, a plugin or the database fails. */

/** One operation of the back-end. */
export interface RequestDescription {
  readonly httpMethod: string;
  readonly serviceName: string;
  readonly methodName: string;
}

export enum WebServiceErrorType {
  LockedError = 0,
  AjaxError = 1,
  ResponseError = 2,
  AuthenticationError = 3,
  ServiceError = 4,
}

const typeTexts: Record<number, string | undefined> = {
  [WebServiceErrorType.LockedError]: 'LOCKED_ERROR',
  [WebServiceErrorType.AjaxError]: 'AJAX_ERROR',
  [WebServiceErrorType.ResponseError]: 'RESPONSE_ERROR',
  [WebServiceErrorType.AuthenticationError]: 'AUTHENTICATION_ERROR',
  [WebServiceErrorType.ServiceError]: 'SERVICE_ERROR',
};

/** Details of a failure from the web service client. The type of the error determines which members are set. */
export interface WebServiceErrorInfo {
  type?: string;
  readyState?: number;
  status?: number;
  statusText?: string;
  response?: unknown;
  error?: unknown;
  statusName?: string;
  statusMessage?: string;
  serverData?: unknown;
}

/** The failure of a request to the back-end. */
export class WebServiceError extends Error {
  override readonly name = 'WebServiceError';

  constructor(
    readonly type: WebServiceErrorType,
    readonly request: RequestDescription,
    readonly params: unknown,
    readonly info: WebServiceErrorInfo = {},
  ) {
    super(`${request.methodName}: ${typeTexts[type] ?? 'UNKNOWN_ERROR'}`);
  }

  static createLockedError(request: RequestDescription, params: unknown): WebServiceError {
    return new WebServiceError(WebServiceErrorType.LockedError, request, params);
  }

  static createAjaxError(
    request: RequestDescription,
    params: unknown,
    info: WebServiceErrorInfo,
  ): WebServiceError {
    return new WebServiceError(WebServiceErrorType.AjaxError, request, params, info);
  }

  static createResponseError(
    request: RequestDescription,
    params: unknown,
    info: WebServiceErrorInfo,
  ): WebServiceError {
    return new WebServiceError(WebServiceErrorType.ResponseError, request, params, info);
  }

  static createAuthenticationError(
    request: RequestDescription,
    params: unknown,
    info: WebServiceErrorInfo,
  ): WebServiceError {
    return new WebServiceError(WebServiceErrorType.AuthenticationError, request, params, info);
  }

  static createServiceError(
    request: RequestDescription,
    params: unknown,
    info: WebServiceErrorInfo,
  ): WebServiceError {
    return new WebServiceError(WebServiceErrorType.ServiceError, request, params, info);
  }

  /** Returns a rejection handler for web service errors. It throws all other errors again. */
  static catch<T>(handler?: (error: WebServiceError) => T): (error: unknown) => T | undefined {
    return (error) => {
      if (error instanceof WebServiceError) return handler?.(error);
      throw error;
    };
  }

  isLockedError(): boolean {
    return this.type === WebServiceErrorType.LockedError;
  }

  isAjaxError(): boolean {
    return this.type === WebServiceErrorType.AjaxError;
  }

  isResponseError(): boolean {
    return this.type === WebServiceErrorType.ResponseError;
  }

  isAuthenticationError(): boolean {
    return this.type === WebServiceErrorType.AuthenticationError;
  }

  isServiceError(): boolean {
    return this.type === WebServiceErrorType.ServiceError;
  }

  toTypeString(): string {
    return typeTexts[this.type] ?? 'UNKNOWN_ERROR';
  }
}

/** A failed call of a plugin, or a missing plugin. */
export class PlatformError extends Error {
  override readonly name = 'PlatformError';

  constructor(
    message = '',
    readonly code?: unknown,
  ) {
    super(message);
  }

  toJSON() {
    return { name: this.name, message: this.message, stack: this.stack, code: this.code };
  }
}

/** A failure of the database layer; `statement` is the SQL text that failed, when it is known. */
export class SQLError extends Error {
  override readonly name = 'SQLError';

  constructor(
    message = '',
    public statement?: string,
  ) {
    super(message);
  }
}
