/*
 * Checks the client from the request it builds to the answer or error it returns, including its
 * clock, timeouts, data lock, renewal of credentials and log. Many tests replace the transport
 * with a function that collects requests in `sent` and gives a fixed answer, others connect the
 * client to a test back-end. Each test gets a new client, so counted requests and listeners do not
 * carry over.
 */
import { gunzipSync } from 'node:zlib';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { mox } from '../../contracts/mox';
import { moment } from '../../core/date';
import { elapsedTime } from '../../core/time';
import { Reporting } from '../../device/reporting';
import { api } from './api';
import { NoOpAuthProvider } from './auth/noopAuthProvider';
import { WebServiceClient } from './client';
import { startTestBackend } from './testing/startTestBackend';
import type { HttpAnswer, HttpRequest } from './transport';

const CHECK = 'VehicleCheck/json/SetVehicleCheckResultList';
const { SetVehicleCheckResultList } = api.VehicleCheck;
const { QoreApkByVersion } = api.Mdm;
const accepted = JSON.stringify({ ResponseData: { StatusName: 'OK' } });
/**
 * A refusal arrives with HTTP status 200. Only the content of `ResponseData` tells it from a
 * success.
 */
const refused = JSON.stringify({
  ResponseData: { StatusName: 'AuthentificationError', AuthenticationError: 'TokenExpired' },
});

/**
 * The spy sits on the prototype, so it sees the calls of whichever instance the client uses.
 */
const report = vi.spyOn(Reporting.prototype, 'report');
let client: WebServiceClient;
let sent: HttpRequest[];

/** Answers every request in this way, without a back-end, and collects the requests in `sent`. */
function answerWith(answer: Partial<HttpAnswer>): void {
  client.transport = async (request) => {
    sent.push(request);
    return { outcome: 'done', readyState: 4, status: 200, statusText: '', response: accepted, ...answer };
  };
}
const bytesOf = (text: string) => new TextEncoder().encode(text).buffer;
const getLogged = (outcome: string) => {
  // Finds the report by the end of its fifth argument. The sixth holds pairs of name and value,
  // and without a matching report the map is empty.
  const record = report.mock.calls.find(([, , , , text]) => text?.endsWith(outcome));
  return new Map(record?.[5] as [string, unknown][]);
};

beforeEach(() => {
  client = new WebServiceClient();
  client.initialize('QORE', 'MorvellApp');
  sent = [];
  answerWith({});
  report.mockClear();
});
afterEach(() => vi.useRealTimers());

test('the time of the back-end is known even if the clock of the device is wrong', async () => {
  const start = elapsedTime();
  // Before the first answer, the clock falls back to that of the device.
  expect(client.backendClock.at(start).diff(moment(), 'minutes')).toBe(0);
  const DateTime = moment().subtract(1, 'hour').toISOString();
  answerWith({ response: JSON.stringify({ ResponseData: { StatusName: 'OK', ServerData: { DateTime } } }) });
  await client.request(SetVehicleCheckResultList);
  expect(client.backendClock.at(elapsedTime()).diff(DateTime, 'seconds')).toBe(0);
  answerWith({});
  await client.request(SetVehicleCheckResultList);
  // An answer without a time keeps the known offset. If it were lost, `start` would be converted
  // with the device's clock and lie about an hour after `DateTime`.
  expect(client.backendClock.at(start).isAfter(DateTime)).toBe(false);
});

test('a request contains the data of the device, and returns the whole answer', async () => {
  const backend = await startTestBackend({ [CHECK]: () => ({ Result: 'saved' }) }, { client });
  client.setDeviceNo('4711');
  client.setUniqueDeviceNo('U1');
  // The caller's `RequestBasisData` must be merged with the device's data, not replace it. The 500
  // umlauts make the request long enough to be compressed and test its encoding as well.
  const params = { Reqdata: { Text: 'ä'.repeat(500) }, RequestBasisData: { UniqueRequestId: 'R1' } };
  const answer = await client.request(SetVehicleCheckResultList, params);
  expect(answer).toMatchObject({ ResponseData: { StatusName: 'OK' }, Result: 'saved' });
  const RequestBasisData = {
    Device: { No: '4711', UniqueNo: 'U1', Type: 'QORE' },
    InterfaceVersion: 2,
    Language: 'DE',
    Source: 'QORE',
    UniqueRequestId: 'R1',
  };
  expect(backend.requests).toMatchObject([
    { operation: CHECK, parameters: { Reqdata: params.Reqdata, RequestBasisData } },
  ]);
});

test('refusals, HTTP errors, lost connections and timeouts cause different errors', async () => {
  const backend = await startTestBackend({ [CHECK]: () => ({ Result: 'saved' }) }, { client });
  // Each case has the timeout in seconds, the prepared answer, and the expected type and details
  // of the error. The silent back-end gets only 0.3 seconds, so that the test does not wait a
  // minute.
  const cases = [
    [60, { statusName: 'InvalidData', message: 'No plate' }, 'SERVICE_ERROR', { statusMessage: 'No plate' }],
    [60, { httpStatus: 503 }, 'AJAX_ERROR', { type: 'status', status: 503 }],
    [60, { lost: 'half' }, 'AJAX_ERROR', { type: 'error' }],
    [0.3, { lost: 'silent' }, 'AJAX_ERROR', { type: 'timeout' }],
  ] as const;
  for (const [seconds, answer, type, info] of cases) {
    client.setTimeout(seconds, 0);
    backend.prepare(CHECK, answer);
    // The rejection is turned into a value. If the request succeeded, the answer would have no
    // `toTypeString` and the test would fail.
    const error = await client.request(SetVehicleCheckResultList).catch((error) => error);
    expect(error.toTypeString()).toBe(type);
    expect(error.info).toMatchObject(info);
  }
});

test.each([
  ['not json', { error: expect.any(String), response: 'not json' }],
  ['{"Result":1}', { error: "'ResponseData' missing in result", response: '{"Result":1}' }],
  ['null', { error: "'ResponseData' missing in result" }],
])('an invalid answer causes an error: %s', async (response, info) => {
  // `null` is valid JSON, so it passes the parser and must be caught by the check for
  // `ResponseData`. The parser's own message depends on the engine, so any text is accepted for
  // it.
  answerWith({ response });
  const error = await client.request(SetVehicleCheckResultList).catch((error) => error);
  expect(error.isResponseError()).toBe(true);
  expect(error.info).toMatchObject(info);
});

test('long requests are compressed, and their timeout depends on the compressed length', async () => {
  client.setTimeout(240, 60);
  // Random digits, because others would be compressed to almost nothing.
  const digits = Array.from({ length: 200_000 }, () => Math.floor(Math.random() * 10)).join('');
  await client.request(SetVehicleCheckResultList, { Reqdata: '' });
  // The length of a request without data. Each digit adds one character, so with an envelope of
  // 150, for example, 250 digits give a body of exactly 400.
  const envelopeLength = sent[0].body!.length;
  const send = async (length: number) => {
    await client.request(SetVehicleCheckResultList, { Reqdata: digits.slice(0, length - envelopeLength) });
    return sent.at(-1)!;
  };
  // 400 characters is the longest body that is sent as it is; one more and it is compressed.
  const short = await send(400);
  expect(short.body).toHaveLength(400);
  expect(short.headers).toEqual({ 'Content-Type': 'application/json' });
  expect(short.timeout).toBe(240_000);

  const long = await send(401);
  expect(long.headers['Content-Encoding']).toBe('gzip');
  expect(gunzipSync(long.body as Uint8Array)).toHaveLength(401);
  // A random digit needs about 3.3 bits, so 200,000 of them shrink to roughly 83,000 bytes. That
  // is below 128 * 1024, and the timeout is not extended.
  expect((await send(200_000)).timeout).toBe(240_000);
  mox.disableWebserviceCompression = true;
  // Without compression the full length counts: 131,071 characters keep the 240 seconds, and
  // 131,072 add the 60.
  expect((await send(128 * 1024 - 1)).timeout).toBe(240_000);
  expect((await send(128 * 1024)).timeout).toBe(300_000);
  // `mox` is shared by the tests, unlike the client, so the setting has to be put back.
  mox.disableWebserviceCompression = false;
});

test('a download has its parameters in the address, and returns bytes unless the answer is JSON', async () => {
  client.setBackendUrl('https://host/DataServices');
  answerWith({ response: bytesOf('package'), contentType: 'application/octet-stream' });
  const content = await client.request<ArrayBuffer>(QoreApkByVersion, { version: '1 2', b: 'ä' });
  expect(new TextDecoder().decode(content)).toBe('package');
  // The space becomes `%20` rather than `+`, and the umlaut is encoded as two UTF-8 bytes.
  expect(sent[0]).toMatchObject({
    url: 'https://host/DataServices/MorvellApp/Mdm/web/QoreApkByVersion?version=1%202&b=%C3%A4',
    body: undefined,
  });
  await client.request(QoreApkByVersion);
  expect(sent[1].url).toMatch(/QoreApkByVersion$/);

  // The refusal also arrives as bytes. The content type decides that it is parsed, even with a
  // charset after it, so that it is not returned as the downloaded file.
  const response = bytesOf('{"ResponseData":{"StatusName":"NotFound"}}');
  answerWith({ response, contentType: 'application/json; charset=utf-8' });
  await expect(client.request(QoreApkByVersion)).rejects.toThrow('SERVICE_ERROR');
});

test('a device that sends too many requests locks itself, and then sends only forced ones', async () => {
  const locked: boolean[] = [];
  client.onLockedChanged((isLocked) => locked.push(isLocked));
  // Each pair is a period in seconds and the number of requests allowed in it. Three requests pass
  // here, and the fourth within a minute locks the device.
  client.setDataLockParams([
    [60, 3],
    [3600, 5],
  ]);
  const send = (force = false) => client.request(SetVehicleCheckResultList, {}, { force });
  for (let count = 0; count < 3; count++) await send();
  await expect(send()).rejects.toThrow('LOCKED_ERROR');
  await send(true);
  await expect(send()).rejects.toThrow('LOCKED_ERROR');
  // Three normal requests and the forced one. The two that were rejected never reached the
  // transport, and the listener heard of the lock only once.
  expect(sent).toHaveLength(4);
  expect(locked).toEqual([true]);

  // Unlocking must also forget the earlier requests, or the next one would be the fourth or later
  // within the minute and lock again. The listener is not called for this change.
  client.setLocked(false);
  await send();
  expect(locked).toEqual([true]);
});

test('only recent requests count for the data lock', async () => {
  vi.useFakeTimers();
  // Requests start every 30 seconds. When the third one starts, the first is exactly 60 seconds
  // old and must no longer count, or the limit of 2 would be reached.
  client.setDataLockParams([[60, 2]]);
  for (let count = 0; count < 5; count++) {
    await client.request(SetVehicleCheckResultList);
    vi.advanceTimersByTime(30_000);
  }
  expect(client.isLocked()).toBe(false);
});

test('refused credentials are renewed twice, then the request rejects', async () => {
  // This provider succeeds whenever it is asked, so the renewal works each time while the back-end
  // goes on refusing.
  await client.authenticate(NoOpAuthProvider, undefined, false);
  const states: string[] = [];
  client.onAuthenticationStateChanged((state) => states.push(state));
  answerWith({ response: refused });
  await expect(client.request(SetVehicleCheckResultList)).rejects.toMatchObject({
    info: { type: 'TokenExpired' },
  });
  // The original request and one repetition after each of the two renewals.
  expect(sent).toHaveLength(3);
  expect(states.filter((state) => state === 'authenticated')).toHaveLength(3);

  await expect(client.request(SetVehicleCheckResultList, {}, { authProvider: null })).rejects.toThrow();
  // Without a provider there is nothing to renew, so just one request is added to the three.
  expect(sent).toHaveLength(4);
  // Here the refusal is the expected answer, as in the first step of a user's login, and is
  // returned to the caller.
  const answer = await client.request(SetVehicleCheckResultList, {}, { challengeRequest: true });
  expect(answer.ResponseData.StatusName).toBe('AuthentificationError');
});

test('listeners are called if the address of the back-end changes, but not for the first one', () => {
  const urls: string[] = [];
  client.onBackendUrlChanged((url) => urls.push(url));
  // The first address is only set, the repeated one changes nothing, and the third causes the
  // single call.
  for (const url of ['https://a/', 'https://a/', 'https://b/']) client.setBackendUrl(url);
  expect(urls).toEqual(['https://b/']);
});

test('the log of a failed request has no credentials, but its error has all parameters', async () => {
  // The quotation mark is escaped in JSON, and once more in the nested text of `Request`. The pin
  // is a number without quotes, under a name in lower case. Each of these could slip past a simple
  // search for quoted values.
  const secrets = { Password: 'geheim"1', pin: 1234, StagingToken: 'geheim2' };
  const params = { Reqdata: { UserName: 'anna', ...secrets, Request: JSON.stringify({ a: secrets }) } };
  // The answer breaks off inside the token, so it cannot be parsed and has to be stripped as plain
  // text.
  answerWith({ response: '{"Result":{"AccessToken":"geheim3' });
  const error = await client.request(api.Reporting.SaveFailedWebserviceCall, params).catch((error) => error);
  expect(error.params).toMatchObject(params);
  const values = getLogged('RESPONSE_ERROR');
  expect(values.get('response')).toBe('{"Result":{"AccessToken":"...stripped...');
  expect(values.get('params')).toContain('anna');
  // Searches the arguments of every report, not just the one found above.
  expect(JSON.stringify([...report.mock.calls])).not.toMatch(/geheim|1234/);
  expect(JSON.parse(String(values.get('params'))).Reqdata).toMatchObject({
    Password: '...stripped...',
    StagingToken: '...stripped...',
  });
});

test('only the beginning of a large failed request is logged', async () => {
  answerWith({ outcome: 'abort', status: 0 });
  const request = client.request(
    SetVehicleCheckResultList,
    { Reqdata: 'x'.repeat(99) },
    { maxReportSize: 20 },
  );
  await expect(request).rejects.toMatchObject({ info: { type: 'abort' } });
  // The limit of 20 characters is made up of the 12 in `{"Reqdata":"` and 8 of the 99 letters. The
  // dots are added after them.
  expect(getLogged('AJAX_ERROR').get('params')).toBe('{"Reqdata":"xxxxxxxx...');
});
