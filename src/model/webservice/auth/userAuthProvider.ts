/*
 * Logs a user in with two requests: the first, without a name, fetches a challenge, and the second
 * answers it with the hashed name and the protected password. The token of the second answer is
 * then added to the headers of requests until the user logs out.
 */
import { md5 } from 'js-md5';
import { ignoreError } from '../../../core/ignoreError';
import { api } from '../api';
import type { RequestOptions } from '../client';
import type { HttpRequest } from '../transport';
import { RSA } from './crypto';
import { LoginProvider } from './loginProvider';

interface Credentials {
  username: string;
  password: string;
}

/**
 * The first answer to a login. It contains a word that is hashed with the password, or a key that encrypts the
 * password.
 */
interface Challenge {
  /**
   * Sent back with the second request, so that the back-end can relate it to this challenge.
   */
  AccessToken: string;
  Challenge?: string;
  /** The key, as JSON text. */
  PK?: string;
}

/** Logs in a user of the back-end. The password is never sent in plain text. */
export class UserAuthProvider extends LoginProvider<Credentials, void> {
  protected async login(): Promise<void> {
    const { username, password } = this.params;
    // With `challengeRequest`, an answer whose status is an authentication error is returned
    // instead of thrown.
    const challenge: Challenge | undefined = await this.sendLogin('', '', {}, { challengeRequest: true });
    if (!challenge?.AccessToken || !(challenge.Challenge || challenge.PK))
      throw new Error('Invalid server result; AccessToken or Challenge and PK missing');

    const { AccessToken } = challenge;
    const result = await this.sendLogin(md5(username), await protect(password, challenge), { AccessToken });
    if (!result?.AccessToken) throw new Error('Invalid server result; AccessToken missing');
    this.accessToken = result.AccessToken;
  }

  override authenticateRequest(request: HttpRequest): void {
    if (this.accessToken) request.headers.AccessToken = this.accessToken;
  }

  override async unauthenticate(): Promise<void> {
    const signed = { force: true, authProvider: this, skipAuthentication: true };
    // The request precedes the reset because it needs the token.
    if (this.accessToken) await this.client.request(api.Auth.Logout, {}, signed).catch(ignoreError);
    this.reset();
  }

  private async sendLogin(
    UserName: string,
    Password: string,
    RequestBasisData: object,
    options: RequestOptions = {},
  ) {
    // The fixed options come last so that `options` cannot replace them. Without a provider, a
    // refused login is not answered by another login.
    const answer = await this.client.request(
      api.Auth.Login,
      { Reqdata: { UserName, Password }, RequestBasisData },
      { ...options, force: true, authProvider: null },
    );
    return answer.Result;
  }
}

async function protect(password: string, { PK, Challenge }: Challenge): Promise<string> {
  // The key takes precedence if the answer has both. The `#` marks the password as encrypted
  // rather than hashed.
  if (PK) return `#${await RSA.encryptString(password, await RSA.fromPublicJWK(JSON.parse(PK)))}`;
  return md5(`${Challenge}${md5(password)}`);
}
