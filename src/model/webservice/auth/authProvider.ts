import { WebServiceError } from '../../../core/errors';
import { type TypedEvent, TypedEventEmitter } from '../../../core/events';
import type { RequestOptions } from '../client';
import type { HttpRequest } from '../transport';

/**
 * Whether the back-end accepts the credentials. "blocked" and "expired" mean that it no longer accepts the device's
 * key, "invalid" that it has refused a login.
 */
export type AuthenticationState = 'unauthenticated' | 'authenticated' | 'blocked' | 'expired' | 'invalid';

/** Proves to the back-end who sends a request: the device, or a person who has logged in. */
export interface AuthProvider<Params = unknown, Result = unknown> {
  readonly state: AuthenticationState;
  readonly onStateChanged: TypedEvent<AuthenticationState>;
  /** The token that requests contain at present. */
  readonly accessToken?: string;
  init(params: Params): void;
  /** Forgets the token. */
  reset(): void;
  /** Refreshes a token that has expired, without asking the back-end. */
  renew(): Promise<void>;
  /** Rejects if the back-end refuses the authentication. */
  authenticate(options: RequestOptions): Promise<Result>;
  unauthenticate(): Promise<void>;
  /** Signs a request. */
  authenticateRequest(request: HttpRequest): void;
  /** Returns a provider with the same identity, which is not authenticated yet. Used for another back-end. */
  clone(): AuthProvider<Params, Result>;
}

export type AuthProviderClass<Params, Result> = new () => AuthProvider<Params, Result>;

/** The base class of all providers. */
export abstract class BaseAuthProvider<Params, Result> implements AuthProvider<Params, Result> {
  private readonly onStateChangedEmitter = new TypedEventEmitter<AuthenticationState>();
  readonly onStateChanged = this.onStateChangedEmitter.event;
  accessToken?: string;
  params!: Params;
  private currentState: AuthenticationState = 'unauthenticated';

  get state(): AuthenticationState {
    return this.currentState;
  }

  protected setState(state: AuthenticationState): void {
    if (state === this.currentState) return;
    this.currentState = state;
    this.onStateChangedEmitter.emit(state);
  }

  init(params: Params): void {
    this.params = params;
    this.reset();
  }

  reset(): void {
    this.accessToken = undefined;
    this.setState('unauthenticated');
  }

  async renew(): Promise<void> {}

  abstract authenticate(options: RequestOptions): Promise<Result>;

  async unauthenticate(): Promise<void> {
    this.reset();
  }

  authenticateRequest(request: HttpRequest): void {
    if (this.accessToken) request.headers.Authorization = `Bearer ${this.accessToken}`;
  }

  clone(): AuthProvider<Params, Result> {
    const clone = new (this.constructor as AuthProviderClass<Params, Result>)();
    clone.init(this.params);
    return clone;
  }
}

/** Converts a refusal by the back-end to an authentication error. Returns all other errors unchanged. */
export function toAuthenticationError(error: unknown): unknown {
  if (!(error instanceof WebServiceError && error.isServiceError())) return error;
  const { request, params, info } = error;
  return WebServiceError.createAuthenticationError(request, params, { ...info, type: 'Unknown' });
}
