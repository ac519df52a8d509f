import { WebServiceError } from '../../../core/errors';
import { type TypedEvent, TypedEventEmitter } from '../../../core/events';
import type { RequestOptions } from '../client';
import type { HttpRequest } from '../transport';

/** "blocked" and "expired" tell of the device's key, "invalid" of a login that was refused. */
export type AuthenticationState = 'unauthenticated' | 'authenticated' | 'blocked' | 'expired' | 'invalid';

/** Proves to the back-end who is asking: the device, or a person who has logged in. */
export interface AuthProvider<Params = unknown, Result = unknown> {
  readonly state: AuthenticationState;
  readonly onStateChanged: TypedEvent<AuthenticationState>;
  /** What requests are signed with at the moment. */
  readonly accessToken?: string;
  init(params: Params): void;
  /** Forgets the token. */
  reset(): void;
  /** Refreshes a token that has expired, without asking the back-end. */
  renew(): Promise<void>;
  /** Fails when the back-end refuses. */
  authenticate(options: RequestOptions): Promise<Result>;
  unauthenticate(): Promise<void>;
  /** Signs a request. */
  authenticateRequest(request: HttpRequest): void;
  /** The same identity, not yet authenticated: for another back-end. */
  clone(): AuthProvider<Params, Result>;
}

export type AuthProviderClass<Params, Result> = new () => AuthProvider<Params, Result>;

/** What all providers have in common. */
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

/** Whatever the back-end has against an authentication, it is refused. */
export function toAuthenticationError(error: unknown): unknown {
  if (!(error instanceof WebServiceError && error.isServiceError())) return error;
  const { request, params, info } = error;
  return WebServiceError.createAuthenticationError(request, params, { ...info, type: 'Unknown' });
}
