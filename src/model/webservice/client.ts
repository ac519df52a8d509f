import { gzipSync } from 'fflate';
import { mox } from '../../contracts/mox';
import { stringToUint8 } from '../../core/base64';
import { Container, Inject, Service } from '../../core/dependencyInjection';
import { type RequestDescription, WebServiceError } from '../../core/errors';
import { TypedEventEmitter } from '../../core/events';
import { ignoreError } from '../../core/ignoreError';
import { Reporting } from '../../device/reporting';
import type { AuthenticationState, AuthProvider, AuthProviderClass } from './auth/authProvider';
import { BackendClock } from './backendClock';
import { readAnswer } from './readAnswer';
import { RequestLimit, type RequestWindow } from './requestLimit';
import { RequestLog } from './requestLog';
import { type HttpRequest, sendFromPage, type Transport } from './transport';

export interface RequestOptions {
  /** Another back-end than the app's own; the device authenticates there separately. */
  backendUrl?: string;
  /** Provider that signs this request. Null sends it without credentials. */
  authProvider?: AuthProvider | null;
  /** Sends the request without authenticating first. */
  skipAuthentication?: boolean;
  /** Sends the request even if the data lock is set. */
  force?: boolean;
  /**
   * Whether this is the first step of a login. The back-end refuses it, but this is no error: the answer contains the
   * data for the second step.
   */
  challengeRequest?: boolean;
  /** How many characters of the parameters are logged if the request fails. */
  maxReportSize?: number;
}

export interface ServerData {
  /** ISO 8601. */
  DateTime?: string;
  Version?: string;
}

/** An answer of the back-end. */
export interface ServerAnswer {
  ResponseData: {
    StatusName: string;
    StatusMsg?: string;
    ServerData?: ServerData;
    AuthenticationError?: string;
  };
  // biome-ignore lint/suspicious/noExplicitAny: every operation has an answer of its own
  Result?: any;
  // biome-ignore lint/suspicious/noExplicitAny: some operations put it here
  Response?: any;
  /** Only in the answer with sensor alarms. */
  Sensors?: object[];
}

/** Data that every request contains besides its own. */
interface RequestBasisData {
  Device: { No: string; UniqueNo: string; Type?: string };
  InterfaceVersion: number;
  Language: string;
  Network?: string;
  Source?: string;
  /** Id by which the back-end recognises a request that is sent again. */
  UniqueRequestId?: string;
}

const LONGEST_UNCOMPRESSED = 400;
const TIMEOUT_STEP = 128 * 1024;
const MAX_SENDS = 3;

/** Sends all requests to the back-end. If necessary, it first authenticates the device or the user. */
@Service()
export class WebServiceClient {
  @Inject(() => Reporting) private readonly reporting!: Reporting;

  private readonly onBackendUrlChangedEmitter = new TypedEventEmitter<string>();
  readonly onBackendUrlChanged = this.onBackendUrlChangedEmitter.event;
  private readonly onAuthenticationStateChangedEmitter = new TypedEventEmitter<AuthenticationState>();
  readonly onAuthenticationStateChanged = this.onAuthenticationStateChangedEmitter.event;
  private readonly onLockedChangedEmitter = new TypedEventEmitter<boolean>();
  readonly onLockedChanged = this.onLockedChangedEmitter.event;

  /** The function that sends HTTP requests. Tests in Node replace it. */
  transport: Transport = sendFromPage;

  private backendUrl = '';
  private backendPrefix = '';
  private deviceType?: string;
  private deviceNo = '';
  private uniqueDeviceNo = '';
  private network?: string;
  private timeout = 120;
  private timeoutOffset = 60;
  private locked = false;
  private readonly limit = new RequestLimit();
  readonly backendClock = new BackendClock();
  /** Only the first provider signs requests. */
  private authProviders: AuthProvider[] = [];
  private authenticationState: AuthenticationState = 'unauthenticated';
  /** The last login, logout or renewal of credentials. Each waits for the one before. Never rejects. */
  private pendingAuthenticate: Promise<unknown> = Promise.resolve();

  readonly getBackendUrl = () => this.backendUrl;
  readonly getDeviceNo = () => this.deviceNo;
  readonly getAuthenticationState = () => this.authenticationState;
  readonly isLocked = () => this.locked;

  constructor() {
    Container.fillInjectionsOf(this);
  }

  /** @param prefix the first segment after the back-end's address, such as "MorvellApp" */
  initialize(deviceType: string, prefix: string): void {
    this.deviceType = deviceType;
    this.backendPrefix = prefix;
  }

  setDeviceNo(deviceNo: string): void {
    this.deviceNo = deviceNo;
  }

  setUniqueDeviceNo(uniqueDeviceNo: string): void {
    this.uniqueDeviceNo = uniqueDeviceNo;
  }

  setNetwork(connectionType: string): void {
    this.network = connectionType;
  }

  /** Sets the back-end's address. Listeners are called if it changes, but not for the first one. */
  setBackendUrl(url: string): void {
    const before = this.backendUrl;
    this.backendUrl = url;
    if (before && before !== url) this.onBackendUrlChangedEmitter.emit(url);
  }

  setDataLockParams(windows: readonly RequestWindow[]): void {
    this.limit.windows = windows;
  }

  /**
   * Sets how long a request may take, in seconds.
   *
   * @param offset added for each full 128 KiB of the request
   */
  setTimeout(timeout: number, offset: number): void {
    this.timeout = timeout;
    this.timeoutOffset = offset;
  }

  /** Switches the data lock on or off. While it is on, only requests with the option `force` are sent. */
  setLocked(locked: boolean, notify = false): void {
    if (locked === this.locked) return;
    this.locked = locked;
    if (!locked) this.limit.clear();
    if (notify) this.onLockedChangedEmitter.emit(locked);
  }

  isLimitReached(): boolean {
    return this.limit.isReached();
  }

  /** Makes sure that the provider in use is authenticated. */
  authenticate(): Promise<void>;
  /**
   * Replaces all providers of a class by a new one, which then signs the requests.
   *
   * @param authenticateFirst true: the new provider is only used if it authenticates successfully; false: it
   * authenticates with the first request; missing: it is used at once, and authenticates immediately
   */
  authenticate<Params, Result>(
    type: AuthProviderClass<Params, Result>,
    params: Params,
    authenticateFirst: true,
  ): Promise<Result>;
  authenticate<Params, Result>(
    type: AuthProviderClass<Params, Result>,
    params: Params,
    authenticateFirst?: boolean,
  ): Promise<Result | undefined>;
  authenticate(
    type?: AuthProviderClass<unknown, unknown>,
    params?: unknown,
    authenticateFirst?: boolean,
  ): Promise<unknown> {
    return this.inAuthenticationChain(async () => {
      if (!type) return ensureAuthenticated(this.authProviders[0], {});
      for (const removed of this.removeProviders(type)) removed.unauthenticate().catch(ignoreError);
      const provider = new type();
      provider.onStateChanged(() => this.updateAuthenticationState());
      provider.init(params);
      if (!authenticateFirst) this.install(provider);
      if (authenticateFirst === false) return undefined;
      const result = await provider.authenticate({});
      if (authenticateFirst) this.install(provider);
      return result;
    });
  }

  /** Removes all providers of the class and logs them out. */
  async unauthenticate(type: AuthProviderClass<never, unknown>): Promise<void> {
    await this.inAuthenticationChain(() =>
      Promise.all(this.removeProviders(type).map((provider) => provider.unauthenticate())),
    );
  }

  getAuthProvider<Provider extends AuthProvider<never>>(type: new () => Provider): Provider | undefined {
    return this.authProviders.find(
      (provider): provider is AuthProvider & Provider => provider instanceof type,
    );
  }

  updateAuthenticationState(): void {
    const state = this.authProviders[0]?.state ?? 'unauthenticated';
    if (state === this.authenticationState) return;
    this.authenticationState = state;
    this.onAuthenticationStateChangedEmitter.emit(state);
  }

  /** Authenticates the provider if necessary. Does nothing without one. */
  async executeAuthenticate(provider: AuthProvider | undefined, options: RequestOptions): Promise<void> {
    await this.inAuthenticationChain(() => ensureAuthenticated(provider, options));
  }

  /**
   * Calls an operation of the back-end and returns its answer: bytes for a download. If the request fails, it rejects
   * with a `WebServiceError`.
   *
   * @param params part of the address if the operation is a download
   */
  async request<Answer = ServerAnswer>(
    description: RequestDescription,
    params: object = {},
    options: RequestOptions = {},
  ): Promise<Answer> {
    // The lock is checked before authenticating, because a locked device must not send requests for the authentication
    // either.
    this.refuseWhenLocked(description, params, options);
    const authProvider =
      options.authProvider === undefined && options.backendUrl
        ? this.authProviders[0]?.clone()
        : options.authProvider;
    const complete = { ...options, authProvider };
    if (authProvider === null || options.skipAuthentication)
      return this.executeRequest<Answer>(description, params, complete);

    for (let sends = 1; ; sends++) {
      const provider = authProvider ?? this.authProviders[0];
      await this.executeAuthenticate(provider, { backendUrl: options.backendUrl });
      const token = provider?.accessToken;
      try {
        return await this.executeRequest<Answer>(description, params, complete);
      } catch (error) {
        if (!(error instanceof WebServiceError && error.isAuthenticationError())) throw error;
        // If several requests were refused together, only the first resets the provider. The others use its new token.
        if (provider?.accessToken === token) provider?.reset();
        if (sends === MAX_SENDS) throw error;
      }
    }
  }

  /** Sends the request once, with the present credentials. */
  async executeRequest<Answer = ServerAnswer>(
    description: RequestDescription,
    params: object = {},
    options: RequestOptions = {},
  ): Promise<Answer> {
    this.refuseWhenLocked(description, params, options);
    this.limit.count();

    const isPost = description.httpMethod !== 'GET';
    const sentParams = isPost ? this.addBasisData(params) : params;
    const content = isPost ? encodeBody(sentParams) : { headers: {}, body: undefined };
    const length = content.body?.length ?? 0;
    const timeout = this.timeout + this.timeoutOffset * Math.floor(length / TIMEOUT_STEP);
    const log = new RequestLog(this.reporting, description, options);
    const request: HttpRequest = {
      ...content,
      method: description.httpMethod,
      url: this.getAddress(description, options) + (isPost ? '' : toQuery(params)),
      responseType: isPost ? 'text' : 'arraybuffer',
      timeout: timeout * 1000,
      progress: log,
    };
    const provider = options.authProvider === undefined ? this.authProviders[0] : options.authProvider;
    provider?.authenticateRequest(request);
    log.begin(length, timeout);
    try {
      const answer = readAnswer(await this.transport(request), description, sentParams, options);
      log.success();
      if (!options.backendUrl) this.backendClock.update(answer as ServerAnswer);
      return answer as Answer;
    } catch (error) {
      log.failure(error, request.url, sentParams);
      throw error;
    }
  }

  private refuseWhenLocked(description: RequestDescription, params: object, options: RequestOptions): void {
    if (options.force) return;
    if (!this.locked && this.isLimitReached()) this.setLocked(true, true);
    if (!this.locked) return;
    new RequestLog(this.reporting, description, options).refused();
    throw WebServiceError.createLockedError(description, params);
  }

  private getAddress(
    { serviceName, methodName }: RequestDescription,
    { backendUrl }: RequestOptions,
  ): string {
    const base = backendUrl || this.backendUrl;
    const separator = base && !base.endsWith('/') ? '/' : '';
    return `${base}${separator}${this.backendPrefix}/${serviceName}/${methodName}`;
  }

  private addBasisData(params: { RequestBasisData?: Partial<RequestBasisData> }): object {
    const basisData: RequestBasisData = {
      Device: { No: this.deviceNo, UniqueNo: this.uniqueDeviceNo, Type: this.deviceType },
      InterfaceVersion: 2,
      Language: 'DE',
      Network: this.network,
      Source: this.deviceType,
    };
    return { ...params, RequestBasisData: { ...basisData, ...params.RequestBasisData } };
  }

  private removeProviders(type: AuthProviderClass<never, unknown>): AuthProvider[] {
    const removed = this.authProviders.filter((provider) => provider instanceof type);
    this.authProviders = this.authProviders.filter((provider) => !removed.includes(provider));
    this.updateAuthenticationState();
    return removed;
  }

  private install(provider: AuthProvider): void {
    this.authProviders = [provider, ...this.authProviders];
    this.updateAuthenticationState();
  }

  private inAuthenticationChain<T>(work: () => Promise<T>): Promise<T> {
    const run = this.pendingAuthenticate.then(work);
    this.pendingAuthenticate = run.catch(ignoreError);
    return run;
  }
}

async function ensureAuthenticated(
  provider: AuthProvider | undefined,
  options: RequestOptions,
): Promise<unknown> {
  await provider?.renew();
  return provider?.state === 'authenticated' ? undefined : provider?.authenticate(options);
}

function encodeBody(params: object): Pick<HttpRequest, 'headers' | 'body'> {
  const text = JSON.stringify(params);
  const headers = { 'Content-Type': 'application/json' };
  if (text.length <= LONGEST_UNCOMPRESSED || mox.disableWebserviceCompression) return { headers, body: text };
  return { headers: { ...headers, 'Content-Encoding': 'gzip' }, body: gzipSync(stringToUint8(text)) };
}

function toQuery(params: object): string {
  const query = Object.entries(params).map((pair) => pair.map(encodeURIComponent).join('='));
  return query.length ? `?${query.join('&')}` : '';
}
