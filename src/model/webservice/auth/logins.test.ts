/*
 * Logs in through the web service against a simulated back-end and checks what is sent and which
 * state results. The operations made by `login` play both steps of a user's login, and single
 * refusals are queued with `prepare` before the request that they concern. All tests share one web
 * service.
 */
import { createHash, generateKeyPairSync, privateDecrypt } from 'node:crypto';
import { beforeEach, expect, test } from 'vitest';
import type { Backend } from '../../../../backend/backend';
import type { Operation } from '../../../../backend/operation';
import { Refusal } from '../../../../backend/refusal';
import { Container } from '../../../core/dependencyInjection';
import { startTestBackend } from '../testing/startTestBackend';
import { WebService } from '../webservice';

const LOGIN = 'Auth/json/Login';
const md5 = (text: string) => createHash('md5').update(text).digest('hex');
const { privateKey, publicKey } = generateKeyPairSync('rsa', { modulusLength: 2048 });

const decrypt = (text: string) =>
  privateDecrypt({ key: privateKey, oaepHash: 'sha256' }, Buffer.from(text, 'base64')).toString();

/**
 * Simulates the login of a back-end that knows one user. A login has two requests: the answer to the first one, which
 * contains no name, is the challenge.
 */
const login =
  (challenge: object, isPassword: (sent: string) => boolean): Operation =>
  ({ parameters: { Reqdata, RequestBasisData } }) => {
    if (!Reqdata.UserName) return { Result: { AccessToken: 'first', ...challenge } };
    const isRight = Reqdata.UserName === md5('anna') && isPassword(Reqdata.Password);
    // The second request must bring back the token of the first answer, or the login is refused
    // even if name and password are right.
    if (!isRight || RequestBasisData.AccessToken !== 'first') throw new Refusal('WrongPassword');
    return { Result: { AccessToken: 'second' } };
  };
/**
 * The challenge precedes the hex digits of the password's hash, and both are hashed again. The
 * umlaut makes the test fail if the two sides encode text differently.
 */
const hashedLogin = login({ Challenge: 'abc' }, (sent) => sent === md5(`abc${md5('secret ü')}`));

const webService = Container.get(WebService);
let backend: Backend;
// The web service outlives a test, so a login left by the previous one would change the start of
// the next.
beforeEach(() => webService.logout());

test.each([
  ['hashed', hashedLogin],
  [
    'encrypted',
    login(
      { Challenge: 'abc', PK: JSON.stringify({ ...publicKey.export({ format: 'jwk' }), use: 'sig' }) },
      (sent) => sent.startsWith('#') && decrypt(sent.slice(1)) === 'secret ü',
    ),
  ],
])('a user logs in with a password that is sent %s', async (_, operation) => {
  backend = await startTestBackend({ [LOGIN]: operation, 'Auth/json/Logout': () => ({}) });
  await webService.userLogin('anna', 'secret ü');
  await webService.heartbeat();
  expect(webService.getAuthenticationState()).toBe('authenticated');
  // Node writes the names of received headers in lower case, so `AccessToken` is found as
  // `accesstoken`. The value must be the token of the second answer, not that of the challenge.
  expect(backend.requests.at(-1)?.headers.accesstoken).toBe('second');
  await webService.logout();
  // The logout itself still carries the user's token, which therefore must not be dropped before
  // the request.
  expect(backend.requests.at(-1)).toMatchObject({
    operation: 'Auth/json/Logout',
    headers: { accesstoken: 'second' },
  });
  expect(webService.getAuthenticationState()).toBe('unauthenticated');
});

test('a refused login leaves the device authenticated', async () => {
  backend = await startTestBackend({ [LOGIN]: hashedLogin });
  // The device logs in with its own key first. The refused user must not take its place, so the
  // next heartbeat still has a bearer token.
  await webService.generateDeviceAuthentication();
  await webService.authenticate();
  await expect(webService.userLogin('anna', 'wrong')).rejects.toMatchObject({
    info: { type: 'Unknown', statusName: 'WrongPassword' },
  });
  expect(webService.getAuthenticationState()).toBe('authenticated');
  await webService.heartbeat();
  expect(backend.requests.at(-1)?.headers.authorization).toMatch(/^Bearer /);
});

test('a user with an expired token is logged in again, and logged out if that fails', async () => {
  backend = await startTestBackend({ [LOGIN]: hashedLogin });
  await webService.userLogin('anna', 'secret ü');
  const expired = { statusName: 'AuthentificationError', details: { AuthenticationError: 'TokenExpired' } };
  // The prepared answer is used for one request. The heartbeat is refused, the user is logged in
  // again with the remembered password, and the repeated heartbeat succeeds.
  backend.prepare('Auth/json/Heartbeat', expired);
  await webService.heartbeat();
  expect(webService.getAuthenticationState()).toBe('authenticated');
  backend.prepare('Auth/json/Heartbeat', expired);
  // This time the first request of the new login is refused. `LoginProvider` reports a refusal as
  // `invalid`, whereas errors that are no refusal would give `unauthenticated`.
  backend.prepare(LOGIN, { statusName: 'Locked' });
  await expect(webService.heartbeat()).rejects.toThrow('AUTHENTICATION_ERROR');
  expect(webService.getAuthenticationState()).toBe('invalid');
});

test('a login rejects if the challenge is incomplete', async () => {
  // The challenge is there but its `AccessToken` is not. One request in total shows that nothing
  // derived from the password is sent after such an answer.
  backend = await startTestBackend({ [LOGIN]: () => ({ Result: { Challenge: 'abc' } }) });
  await expect(webService.userLogin('anna', 'secret')).rejects.toThrow(
    'Invalid server result; AccessToken or Challenge and PK missing',
  );
  expect(backend.requests).toHaveLength(1);
});

test('the answer to the login of a driver contains the whole registration', async () => {
  // Co-driver, `ComObj` and several names are left out on purpose, to show that the result has
  // empty values for them instead of missing members.
  const Registration = {
    Device: { No: '4711' },
    Driver: { No: 'D1', Address: { Name1: 'Anna' } },
    AddInfo: { Driver: { PhoneNo: '110' } },
  };
  backend = await startTestBackend({
    'Auth/json/LoginWithPin': () => ({ Result: { Token: 'T', Registration } }),
    'Auth/json/LoginWithSmsToken': () => ({ Result: { Token: 'T' } }),
  });
  const result = await webService.smartLoginWithVehicleRegNo('B-AB 12', '1234');
  expect(backend.requests[0].parameters.Reqdata).toEqual({ LicenseNumber: 'B-AB 12', Pin: '1234' });
  expect(result).toMatchObject({
    device: { deviceNo: '4711', uniqueDeviceNo: '' },
    driver: { driverNo: 'D1', driverName1: 'Anna', driverName2: '' },
    coDriver: { driverNo: '' },
    comObj: { comId: '', active: false, valid: false },
    addInfo: { driver: { name: '', phone: '110' } },
  });
  // The answer to the SMS login has a token but no registration, and both are required.
  await expect(webService.smartLoginWithToken('123')).rejects.toThrow('Token or Registration missing');
});
