import { Container, Inject } from '../../../core/dependencyInjection';
import { WebServiceError } from '../../../core/errors';
import { WebServiceClient } from '../client';
import { BaseAuthProvider, toAuthenticationError } from './authProvider';

/** A person proves who they are. What they typed is kept, to log them in again when their token has run out. */
export abstract class LoginProvider<Params, Result> extends BaseAuthProvider<Params, Result> {
  @Inject(() => WebServiceClient) protected readonly client!: WebServiceClient;

  constructor() {
    super();
    Container.fillInjectionsOf(this);
  }

  /** Sets the token. */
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
