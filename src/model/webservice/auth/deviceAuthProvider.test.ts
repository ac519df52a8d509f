/*
 * Runs the device's authentication against a test back-end and compares the requests that arrive,
 * the token in the last one and the reported states. Before each test, the shared web service gets
 * a new back-end, a device number and a new key, which that back-end does not know. A test then
 * prepares refusals for the heartbeat or the key import and triggers authentication, either
 * directly or by an ordinary request. The order matters: prepared answers must be in place before
 * the request that should meet them.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Backend } from '../../../../backend/backend';
import type { Operation } from '../../../../backend/operation';
import { Refusal } from '../../../../backend/refusal';
import { createMemoryKeyStore } from '../../../../platform/testing/keyStore';
import { mox } from '../../../contracts/mox';
import { Container } from '../../../core/dependencyInjection';
import { WebServiceError } from '../../../core/errors';
import { Mdm } from '../../../device/mdm';
import { api } from '../api';
import { WebServiceClient } from '../client';
import { startTestBackend } from '../testing/startTestBackend';
import { WebService } from '../webservice';
import { DeviceAuthProvider } from './deviceAuthProvider';

const HEARTBEAT = 'Auth/json/Heartbeat';
const IMPORT = 'Auth/json/ImportPublicKey';
const HOUR = 60 * 60 * 1000;

const webService = Container.get(WebService);
const states: string[] = [];
webService.onAuthenticationStateChanged((state) => states.push(state));
let backend: Backend;
let refusedToken: string | undefined;

/**
 * The server time goes along with the refusal because the device takes its new clock from there
 * when it tries again.
 */
const refused = (AuthenticationError: string, serverTime = Date.now()) => ({
  statusName: 'AuthentificationError',
  details: { AuthenticationError, ServerData: { DateTime: new Date(serverTime).toISOString() } },
});
const read = () =>
  webService.client.request({ httpMethod: 'POST', serviceName: 'Test/json', methodName: 'Read' });
const getRequests = () => backend.requests.map(({ operation }) => operation.split('/')[2]);
/**
 * A token has three parts separated by dots. Only the header and the payload are decoded; the
 * signature is not checked here.
 */
const getLastToken = () => {
  const [header, payload] = (backend.requests.at(-1)?.headers.authorization ?? '')
    .replace('Bearer ', '')
    .split('.');
  const decode = (text: string) => Buffer.from(text, 'base64url').toString();
  return { header: decode(header), payload: JSON.parse(decode(payload)) };
};

beforeEach(async () => {
  refusedToken = undefined;
  // Reads refusedToken at the time of each request, so a test can set it after the back-end has
  // started. While it is undefined, no real token matches.
  const answerRead: Operation = ({ headers }) => {
    if (headers.authorization !== `Bearer ${refusedToken}`) return {};
    const { statusName, details } = refused('TokenExpired');
    throw new Refusal(statusName, '', details);
  };
  backend = await startTestBackend({ 'Test/json/Read': answerRead }, { authenticated: true });
  webService.setDeviceId('4711');
  await webService.generateDeviceAuthentication();
  // Drops the changes that the preparation may have caused, so that a test sees only its own.
  states.length = 0;
});
afterEach(() => vi.useRealTimers());

test('a new device sends its key with the first request, and other requests wait for that', async () => {
  await Promise.all([read(), read(), read()]);
  // The first heartbeat is refused because the key is unknown, the import makes it known, and the
  // second heartbeat succeeds. Only then do the three reads go out.
  expect(getRequests()).toEqual(['Heartbeat', 'ImportPublicKey', 'Heartbeat', 'Read', 'Read', 'Read']);
  // The refusal in between is not reported, because the state is set only when the whole attempt
  // has ended.
  expect(states).toEqual(['authenticated']);
  const { header, payload } = getLastToken();
  // The key id is a SHA-256 digest: 32 bytes are 43 characters in base64url without padding.
  expect(header).toMatch(/^{"typ":"JWT","alg":"ES256","kid":"[\w-]{43}"}$/);
  expect(payload).toEqual({ iss: '4711', iat: expect.any(Number), exp: payload.iat + 3600 });
  expect(Math.abs(payload.iat - Date.now() / 1000)).toBeLessThan(10);
});

test('a locked device does not authenticate either', async () => {
  webService.setDataLock(true);
  await expect(read()).rejects.toThrow('LOCKED_ERROR');
  webService.setDataLock(false);
  expect(backend.requests).toEqual([]);
});

test('several requests that are refused together authenticate only once', async () => {
  await webService.authenticate();
  backend.requests.length = 0;
  // The back-end refuses every request with this token. It does not simply refuse the first three requests, because one
  // of them may be repeated before another one is sent.
  refusedToken = webService.client.getAuthProvider(DeviceAuthProvider)!.accessToken;
  await Promise.all([read(), read(), read()]);
  expect(getRequests().filter((name) => name === 'Heartbeat')).toHaveLength(1);
  // Three refused reads plus their three repetitions.
  expect(getRequests().filter((name) => name === 'Read')).toHaveLength(6);
});

// Ten minutes lie within the 15 that are tolerated, so in those cases only the refusal itself
// makes the device use the back-end's time.
test.each([5 * 60, 10, -10])(
  'a device whose clock is refused uses the time of the back-end, which differs by %i minutes',
  async (minutes) => {
    // The device adds an offset to performance.now() here, so that clock must advance together
    // with Date.
    vi.useFakeTimers({ toFake: ['Date', 'performance'] });
    const getServerTime = () => Date.now() + minutes * 60_000;
    const ServerData = { DateTime: new Date(getServerTime()).toISOString() };
    backend = await startTestBackend({ 'Test/json/Read': () => ({}) });
    backend.prepare(HEARTBEAT, refused('TokenExpired', getServerTime()));
    // The accepted heartbeat reports the time as well. With a difference of 10 minutes, it would
    // switch back to the device's clock if the earlier refusal were not remembered.
    backend.prepare(HEARTBEAT, { answer: { ResponseData: { StatusName: 'OK', ServerData } } });
    for (let hours = 0; hours < 3; hours++) {
      await read();
      const { iat, exp } = getLastToken().payload;
      expect(iat * 1000).toBeLessThanOrEqual(getServerTime());
      expect(exp * 1000).toBeGreaterThan(getServerTime());
      // The reads happen after 0, 54 and 108 minutes. A token lasts 60, so the second read can
      // still use the first token, and the third needs a new one.
      vi.advanceTimersByTime(0.9 * HOUR);
    }
    // The refused heartbeat and its repetition. Replacing the token later needs none.
    expect(getRequests().filter((name) => name === 'Heartbeat')).toHaveLength(2);
  },
);

test('an expired token is replaced without a further request', async () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  await webService.authenticate();
  const first = getLastToken().payload;
  // One second past the token's lifetime of an hour.
  vi.setSystemTime(Date.now() + HOUR + 1000);
  backend.requests.length = 0;
  await webService.heartbeat();
  expect(getRequests()).toEqual(['Heartbeat']);
  expect(getLastToken().payload.iat).toBeGreaterThan(first.exp);
});

// The columns are the refusal, the requests after the first heartbeat, and the final state.
// "Blocked" leads to no import because there is no staging token, and an expired key has no
// remedy.
test.each([
  ['Blocked', [], 'blocked'],
  ['PublicKeyExpired', [], 'expired'],
  ['PublicKeyNotFound', ['ImportPublicKey', 'Heartbeat'], 'unauthenticated'],
  ['TokenExpired', ['Heartbeat'], 'unauthenticated'],
])('a device gives up if the back-end repeats the refusal %s', async (kind, furtherRequests, state) => {
  // Nine refusals are more than the device may use up: it handles each kind once, so it sends at
  // most two heartbeats.
  backend.prepare(HEARTBEAT, refused(kind), 9);
  const error = await webService.authenticate().catch((error) => error);
  expect(error).toMatchObject({ info: { type: kind } });
  expect(getRequests()).toEqual(['Heartbeat', ...furtherRequests]);
  expect(webService.getAuthenticationState()).toBe(state);
});

test('a back-end that fails leaves the device unauthenticated', async () => {
  backend.prepare(HEARTBEAT, { statusName: 'InternalError', message: 'Database is down' });
  const error = await webService.authenticate().catch((error) => error);
  expect(error).toBeInstanceOf(WebServiceError);
  // The back-end's failure is not a refusal of the device, but authenticate() converts it to an
  // authentication error of type "Unknown".
  expect(error.isAuthenticationError()).toBe(true);
  expect(error.info).toMatchObject({ type: 'Unknown', statusMessage: 'Database is down' });
  expect(webService.getAuthenticationState()).toBe('unauthenticated');
});

test('a staging token unblocks a device, and is kept until the back-end has accepted it', async () => {
  mox.keyStore = createMemoryKeyStore();
  await mox.keyStore.save('start.stagingToken', 'T1');
  webService.setStagingToken('T1');
  backend.prepare(HEARTBEAT, refused('Blocked'));
  // The import fails, so the device reports the original refusal and stays blocked. The token is
  // given up only after a successful import.
  backend.prepare(IMPORT, { httpStatus: 503 });
  await expect(webService.authenticate()).rejects.toThrow();
  expect(webService.getAuthenticationState()).toBe('blocked');
  expect(await mox.keyStore.load('start.stagingToken')).toBe('T1');

  backend.prepare(HEARTBEAT, refused('Blocked'));
  await webService.authenticate();
  expect(backend.requests.find(({ operation }) => operation === IMPORT)?.parameters.Reqdata).toMatchObject({
    StagingToken: 'T1',
    Jwk: { kty: 'EC', crv: 'P-256' },
  });
  expect(webService.getAuthenticationState()).toBe('authenticated');
  // Polls because authenticate() does not wait until the stored token is deleted.
  await expect.poll(() => mox.keyStore?.load('start.stagingToken')).toBeUndefined();
});

test('if the back-end refuses a staging token, the key is sent without it', async () => {
  vi.spyOn(Mdm.prototype, 'createStagingToken').mockResolvedValueOnce('from the agent');
  // Sending the key again without a token is possible because the device is merely unknown. A
  // blocked device would give up here.
  backend.prepare(IMPORT, { statusName: 'InvalidToken' });
  await webService.authenticate();
  const imports = backend.requests.filter(({ operation }) => operation === IMPORT);
  expect(imports.map(({ parameters }) => parameters.Reqdata.StagingToken)).toEqual([
    'from the agent',
    undefined,
  ]);
});

test('a request is sent even if the agent does not answer', async () => {
  // The timers are replaced only when the agent is asked, so the requests before that run in real
  // time.
  vi.spyOn(Mdm.prototype, 'createStagingToken').mockImplementationOnce(() => {
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
    // The microtask runs after the caller has started its timeout of 5 seconds. Advancing by 10
    // lets that elapse at once, and real timers return for the requests that follow.
    queueMicrotask(() => {
      vi.advanceTimersByTime(10_000);
      vi.useRealTimers();
    });
    return new Promise(() => undefined);
  });
  await read();
  expect(getRequests().at(-1)).toBe('Read');
});

test('a device without a number does not send its key', async () => {
  // The import needs a device number. Without one, the refusal of the heartbeat is passed on.
  webService.setDeviceId();
  await expect(webService.authenticate()).rejects.toMatchObject({ info: { type: 'PublicKeyNotFound' } });
  expect(getRequests()).toEqual(['Heartbeat']);
});

test('a request to another back-end authenticates the device there, and changes nothing here', async () => {
  await webService.authenticate();
  const here = backend;
  // Must be read before the second back-end starts, because that changes the client's address.
  const url = webService.getBackendUrl();
  backend = await startTestBackend({}, { authenticated: true });
  const other = webService.getBackendUrl();
  webService.client.setBackendUrl(url);
  await Container.get(WebServiceClient).request(api.Auth.Heartbeat, {}, { backendUrl: other });
  // The other back-end does not know the key either, so it gets the full sequence before the
  // requested heartbeat, which is the last entry.
  expect(getRequests()).toEqual(['Heartbeat', 'ImportPublicKey', 'Heartbeat', 'Heartbeat']);
  // These three come from the authentication at the beginning.
  expect(here.requests).toHaveLength(3);
  expect(states).toEqual(['authenticated']);
});
