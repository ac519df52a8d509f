import { moment } from '../../../core/date';
import { Container, Inject } from '../../../core/dependencyInjection';
import { WebServiceError } from '../../../core/errors';
import { ignoreError } from '../../../core/ignoreError';
import { waitAtMost } from '../../../core/waitAtMost';
import { Mdm } from '../../../device/mdm';
import { api } from '../api';
import { type RequestOptions, type ServerData, WebServiceClient } from '../client';
import { type AuthenticationState, BaseAuthProvider, toAuthenticationError } from './authProvider';
import { ECDSA } from './crypto';
import { createDeviceToken } from './deviceToken';
import { startSecrets } from './startSecrets';

/** If the device's clock is wrong by more than this, the back-end's time is used. */
const TOLERATED_MINUTES = 15;
/** Milliseconds to wait for the agent. It is another app, which may not answer, and all requests wait meanwhile. */
const AGENT_TIMEOUT = 5000;

/**
 * The state after a failed authentication, by the type of the back-end's refusal. After any other failure, the state is
 * "unauthenticated".
 */
const finalStates: Partial<Record<string, AuthenticationState>> = {
  Blocked: 'blocked',
  PublicKeyExpired: 'expired',
};

/** Authenticates the device with its own key, whose public part the back-end knows. */
export class DeviceAuthProvider extends BaseAuthProvider<{ key: CryptoKey }, void> {
  @Inject(() => WebServiceClient) private readonly client!: WebServiceClient;
  @Inject(() => Mdm) private readonly mdm!: Mdm;

  /** When the token expires, in epoch milliseconds. */
  private expiration = 0;
  /**
   * The back-end's time minus `performance.now()`, which stays right if somebody sets the device's clock. 0 if the
   * device's clock is used.
   */
  serverTimeOffset = 0;
  /**
   * Whether the back-end has refused the device's time. The back-end's time is then used, even if the difference is
   * small.
   */
  private isClockRefused = false;
  private stagingToken?: string;

  constructor() {
    super();
    Container.fillInjectionsOf(this);
  }

  /** Sets a token with which the back-end accepts the key of a device that it does not trust yet. */
  setStagingToken(token?: string): void {
    this.stagingToken = token;
  }

  /** Returns the time to use in tokens, in epoch milliseconds. */
  getServerTime(): number {
    return this.serverTimeOffset > 0 ? performance.now() + this.serverTimeOffset : Date.now();
  }

  checkServerTime({ DateTime }: ServerData = {}): void {
    if (!DateTime) return;
    const serverTime = moment(DateTime);
    const isWrong = this.isClockRefused || Math.abs(serverTime.diff(moment(), 'minutes')) > TOLERATED_MINUTES;
    this.serverTimeOffset = isWrong ? serverTime.valueOf() - performance.now() : 0;
  }

  override async renew(): Promise<void> {
    if (this.state === 'authenticated' && this.accessToken && this.expiration < this.getServerTime())
      await this.createToken();
  }

  async authenticate(options: RequestOptions): Promise<void> {
    this.serverTimeOffset = 0;
    this.isClockRefused = false;
    try {
      await this.sendHeartbeat(options);
      this.setState('authenticated');
    } catch (error) {
      this.accessToken = undefined;
      this.setState(finalStates[getRefusal(error) ?? ''] ?? 'unauthenticated');
      throw toAuthenticationError(error);
    }
  }

  /** Sends a heartbeat. If it is refused, removes the cause and tries again, but only once for each kind of refusal. */
  private async sendHeartbeat(options: RequestOptions, handled: string[] = []): Promise<void> {
    await this.createToken();
    const signed = { ...options, force: true, authProvider: this, skipAuthentication: true };
    try {
      const { ResponseData } = await this.client.request(api.Auth.Heartbeat, {}, signed);
      this.checkServerTime(ResponseData.ServerData);
    } catch (error) {
      const refusal = getRefusal(error);
      if (!refusal || handled.includes(refusal)) throw error;
      if (refusal === 'PublicKeyNotFound' || refusal === 'Blocked')
        await this.importPublicKey(error, refusal === 'Blocked', options);
      else if (refusal === 'TokenExpired' || refusal === 'Unknown') {
        this.isClockRefused = true;
        this.checkServerTime((error as WebServiceError).info.serverData as ServerData);
      } else throw error;
      await this.sendHeartbeat(options, [...handled, refusal]);
    }
  }

  /**
   * Sends the device's public key to the back-end, which does not know the key or has blocked it.
   *
   * @param reason the error with which the back-end has refused the heartbeat. It is thrown again if the key cannot be
   * sent
   */
  private async importPublicKey(reason: unknown, isBlocked: boolean, options: RequestOptions): Promise<void> {
    if (!this.client.getDeviceNo()) throw reason;
    const { key } = this.params;
    const Jwk = { ...(await ECDSA.toPublicJWK(key)), kid: await ECDSA.calculateThumbprint(key) };
    const send = (StagingToken?: string) =>
      this.client.request(
        api.Auth.ImportPublicKey,
        { Reqdata: { Jwk, StagingToken } },
        { ...options, force: true, authProvider: null },
      );

    const ownToken = this.stagingToken;
    const token = ownToken || (await this.askAgent());
    if (isBlocked && !token) throw reason;
    try {
      await send(token);
    } catch (error) {
      const isUnreachable = error instanceof WebServiceError && error.isAjaxError();
      if (isUnreachable || isBlocked || !token) throw reason;
      await send().catch(() => {
        throw reason;
      });
      return;
    }
    if (!ownToken) return;
    this.stagingToken = undefined;
    startSecrets.forget('stagingToken').catch(ignoreError);
  }

  private async askAgent(): Promise<string | undefined> {
    const answer = this.mdm.createStagingToken().catch(ignoreError);
    return (await waitAtMost(AGENT_TIMEOUT, answer, undefined)) || undefined;
  }

  private async createToken(): Promise<void> {
    const { key } = this.params;
    const { text, expiration } = await createDeviceToken(
      key,
      this.client.getDeviceNo(),
      this.getServerTime(),
    );
    this.accessToken = text;
    this.expiration = expiration;
  }
}

/** Returns the type of an authentication error, or undefined for other errors. */
function getRefusal(error: unknown): string | undefined {
  return error instanceof WebServiceError && error.isAuthenticationError() ? error.info.type : undefined;
}
