import { Container, Inject } from '../../../core/dependencyInjection';
import { WebServiceError } from '../../../core/errors';
import { WebServiceClient } from '../client';
import { BaseAuthProvider, toAuthenticationError } from './authProvider';

/**
 * The base class of providers with which people log in. It keeps what they have typed, to log them in again when their
 * token has expired.
 */
export abstract class LoginProvider<Params, Result> extends BaseAuthProvider<Params, Result> {
  @Inject(() => WebServiceClient) protected readonly client!: WebServiceClient;

  constructor() {
    super();
    Container.fillInjectionsOf(this);
  }

  /** Logs in and sets `accessToken`. */
  protected abstract login(): Promise<Result>;

  async authenticate(): Promise<Result> {
    try {
      const result = await this.login();
      this.setState('authenticated');
      return result;
    } catch (error) {
      const isRefused =
        error instanceof WebServiceError && (error.isAuthenticationError() || error.isServiceError());
      this.accessToken = undefined;
      this.setState(isRefused ? 'invalid' : 'unauthenticated');
      throw toAuthenticationError(error);
    }
  }
}
