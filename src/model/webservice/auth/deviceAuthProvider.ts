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

/** A clock that is wrong by more minutes is not used. */
const TOLERATED_MINUTES = 15;
/** The agent is an app of its own, and may not answer. Every request waits for this one. */
const LONGEST_QUESTION = 5000;

/** How the back-end's last word on a failed authentication shows in the state. */
const finalStates: Partial<Record<string, AuthenticationState>> = {
  Blocked: 'blocked',
  PublicKeyExpired: 'expired',
};

/** The device proves itself with its own key, whose public part the back-end knows. */
export class DeviceAuthProvider extends BaseAuthProvider<{ key: CryptoKey }, void> {
  @Inject(() => WebServiceClient) private readonly client!: WebServiceClient;
  @Inject(() => Mdm) private readonly mdm!: Mdm;

  /** Epoch milliseconds. */
  private expiration = 0;
  /** The back-end's time less that of a clock that nobody sets; 0: the device's clock is right. */
  serverTimeOffset = 0;
  /** The back-end tolerates less than `TOLERATED_MINUTES`. */
  private isClockRefused = false;
  private stagingToken?: string;

  constructor() {
    super();
    Container.fillInjectionsOf(this);
  }

  /** Lets the back-end accept the key of a device that it does not trust yet. */
  setStagingToken(token?: string): void {
    this.stagingToken = token;
  }

  /** Epoch milliseconds. */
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

  /** Does something about a refusal and tries again, but once for each kind of refusal. */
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

  /** Throws the reason why the key is needed when the back-end does not take it. */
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
    return (await waitAtMost(LONGEST_QUESTION, answer, undefined)) || undefined;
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

/** Why the back-end does not accept the device, if that is what failed. */
function getRefusal(error: unknown): string | undefined {
  return error instanceof WebServiceError && error.isAuthenticationError() ? error.info.type : undefined;
}
