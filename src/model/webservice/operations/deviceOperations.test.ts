/*
 * Runs operations of one shared web service against test back-ends and checks what is sent and
 * what comes back. Each test starts at least one back-end before it calls an operation, then reads
 * the recorded requests or the returned data. An answer that matters to a test is prepared before
 * the call that needs it.
 */
import { expect, test } from 'vitest';
import { moment } from '../../../core/date';
import { ReportingLevel } from '../../../device/logRecord';
import { createWebService } from '../testing/requestTools';
import { startTestBackend } from '../testing/startTestBackend';

const TIME = '2024-05-17T08:30:00.123Z';
const webService = createWebService();

test('records of the log keep their order at the back-end, even within a millisecond', async () => {
  const backend = await startTestBackend();
  const record = {
    level: ReportingLevel.NORMAL,
    tags: '["communication"]',
    module: 'm',
    function: 'f',
    text: 't',
    errorCode: 'E',
    values: '[["a",1]]',
  };
  const start = Date.parse(TIME);
  // Three records share a millisecond and the fourth is one later. The position counts 0, 1, 2 and
  // starts again at 0, so .123 becomes 123000, 123001 and 123002, and .124 becomes 124000.
  const records = [start, start, start, start + 1].map((timestamp) => ({ ...record, timestamp }));
  webService.app.type = 'VEHICLECHECK';
  await webService.sendReportEntries('4711', moment(TIME), records);
  const [{ ReqData }] = backend.requests.map(({ parameters }) => parameters);
  expect(ReqData).toMatchObject({ DeviceNumber: '4711', Timestamp: TIME, ReportedBy: 'QORVC' });
  // The order follows `Attributes` in the request, so the key-value pairs come before the error
  // code.
  const rest = [4, '["communication"]', 'm', 'f', 't', '[["a",1]]', 'E'];
  expect(ReqData.Values).toEqual(
    ['123000', '123001', '123002', '124000'].map((fraction) => [`2024-05-17T08:30:00.${fraction}Z`, ...rest]),
  );
});

test('the device reports only known data about itself', async () => {
  const backend = await startTestBackend();
  // An empty description and the serial number 'unknown' both count as not known, so neither may
  // appear in the request.
  await webService.setQoreDeviceInfo({
    appVersion: '1.2',
    deviceDescription: '',
    deviceSerialNumber: 'unknown',
  });
  expect(backend.requests[0].parameters.Reqdata).toEqual({
    QoreApkVersion: '1.2',
    IsStandalone: false,
    AppVersion: '',
    AppVersionSuffix: '',
  });
});

test('a configuration can be requested from another back-end, and can have a planned activation date', async () => {
  const own = await startTestBackend();
  // Each address is read right after its back-end starts, because the next start changes what
  // `getBackendUrl` returns.
  const ownUrl = webService.getBackendUrl();
  const other = await startTestBackend();
  const otherUrl = webService.getBackendUrl();
  // With the first back-end set again, only the third argument of the second call can lead to the
  // other one.
  webService.client.setBackendUrl(ownUrl);
  const operation = 'DeviceConfig/json/GetMdtConfigPackageByDeviceAsJson';
  const Response = { SoftwareVersion: '1.2', VersionLabel: '7', ConfigPackage: { core: {} } };
  own.prepare(operation, { answer: { Response: {} } });
  other.prepare(operation, {
    answer: { Response: { ...Response, CreationDate: TIME, PlannedActivationDate: TIME } },
  });

  expect(await webService.getMdtConfigPackage('4711', '1.2')).toBeNull();
  const planned = await webService.getMdtConfigPackage('4711', '1.2', otherUrl);
  expect(planned).toMatchObject({ softwareVersion: '1.2', versionLabel: '7', config: { core: {} } });
  const { creationDate, plannedActivationDate } = planned!;
  expect([creationDate?.toISOString(), plannedActivationDate?.toISOString()]).toEqual([TIME, TIME]);
});

test('translations are returned with the time of the back-end, which the next request contains', async () => {
  const backend = await startTestBackend();
  const ResponseData = { StatusName: 'OK', ServerData: { DateTime: TIME } };
  backend.prepare('DeviceConfig/json/GetQoreTranslations', {
    answer: { ResponseData, Result: { de: { a: 'A' } } },
  });
  // Two languages are requested but the answer holds only 'de', so `others` must be empty.
  const [german, ...others] = await webService.getQorETranslations(
    [{ code: 'de', lastRequestTime: moment(TIME) }, { code: 'en' }],
    true,
  );
  expect(backend.requests[0].parameters.Reqdata).toEqual({
    Languages: [{ Code: 'de', LastRequestTime: TIME }, { Code: 'en' }],
    IncludeUnspecified: true,
  });
  expect([german.code, german.requestTime.toISOString(), german.content, others]).toEqual([
    'de',
    TIME,
    { a: 'A' },
    [],
  ]);
});
