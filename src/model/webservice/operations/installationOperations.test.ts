/*
 * Checks how a device is set up, by token and by PIN, and how locked versions are read. The first
 * test talks to a test back-end while the data lock is on; the second replaces the transport of
 * the client, so its answers are made up in the test itself.
 */
import { afterEach, expect, test } from 'vitest';
import { Container } from '../../../core/dependencyInjection';
import { startTestBackend } from '../testing/startTestBackend';
import type { HttpAnswer, HttpRequest } from '../transport';
import { WebService } from '../webservice';

const webService = Container.get(WebService);
// The container's web service is shared by the tests, so a lock left on would block later requests
// that are not forced.
afterEach(() => webService.setDataLock(false));

test('a device can be set up and gets the locked versions even if its data lock is set', async () => {
  const Binaries = [
    { Type: 'QORE_APK', Version: '1.2' },
    { Type: 'LAUNCHER', Version: '3' },
    { Type: 'QORE_MDM', Version: '4' },
  ];
  const backend = await startTestBackend({
    'Mdm/json/GetLockedBinaries': () => ({ Result: { Binaries } }),
    'Mdm/json/GetQoreStandaloneInitialData': () => ({ Result: {} }),
    'Mdm/json/GetQoreStandaloneStagingInfo': () => ({ Result: { StagingToken: 'T', DeviceNo: '4711' } }),
  });
  webService.setDataLock(true);
  // LAUNCHER is not among the lockable apps, so it is filtered out and the other two get the app's
  // own names.
  expect(await webService.getLockedBinaries()).toEqual([
    { type: 'QorE', version: '1.2' },
    { type: 'QorMDM', version: '4' },
  ]);
  // The empty result has no latest version, which must become an empty string.
  expect(await webService.getStandaloneInitialData('1.2')).toEqual({ latestVersion: '' });
  const url = webService.getBackendUrl();
  expect(await webService.getStandaloneStagingInfoByToken(url, 'abc', '1.2')).toEqual({
    stagingToken: 'T',
    deviceNo: '4711',
  });
  expect(backend.requests.at(-1)?.parameters.Reqdata).toEqual({ Token: 'abc', Version: '1.2' });
});

test('a PIN finds the data that set up a device, or the error has the reason why not', async () => {
  const sent: HttpRequest[] = [];
  const lookUp = (answer: Partial<HttpAnswer>) => {
    // The transport is handed over anew at each lookup, so replacing it here takes effect at once.
    webService.client.transport = async (request) => {
      sent.push(request);
      return { outcome: 'done', readyState: 4, status: 200, statusText: 'OK', response: '', ...answer };
    };
    return webService.getStandaloneStagingInfoByPin('1234');
  };
  expect(await lookUp({ response: '{"stagingToken":"T","config":{"core":{}}}' })).toEqual({
    stagingToken: 'T',
    deviceNo: '',
    config: { core: {} },
  });
  expect(sent[0]).toMatchObject({
    url: expect.stringMatching(/^https:.*\/central\/api\/Qore\/Staging\/GetInfo$/),
    body: '{"pin":"1234"}',
    headers: { 'Content-Type': 'application/json' },
  });
  // The status is still 200 here: the outcome alone must make the lookup fail.
  await expect(lookUp({ outcome: 'timeout' })).rejects.toMatchObject({ info: { type: 'timeout' } });
  await expect(lookUp({ response: '<html>' })).rejects.toThrow('GetInfo: RESPONSE_ERROR');
  // The HTTP status becomes the name of the error, and its message joins the status text and the
  // body.
  const refusal = { status: 404, statusText: 'Not Found', response: 'Unknown PIN' };
  await expect(lookUp(refusal)).rejects.toMatchObject({
    info: { statusName: '404', statusMessage: 'Not Found: Unknown PIN', serverData: {} },
  });
});
