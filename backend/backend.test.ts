/*
 * Exercises the development back-end over real HTTP: each test starts a server on a free port,
 * sends requests to it and checks the answers. One operation is replaced by a small handler that
 * records the plates it processes, so a test can tell an answer from actual processing. The
 * recorded plates, the log lines and the running back-end are shared by the whole file. They are
 * therefore reset after each test, and a test has to call `start` before it sends anything.
 */
import { get } from 'node:http';
import { gzipSync } from 'node:zlib';
import { afterEach, expect, test } from 'vitest';
import { type Backend, startBackend } from './backend';
import { Refusal } from './refusal';

const OPERATION = 'VehicleCheck/json/SetVehicleCheckResultList';
const stored: unknown[] = [];
const lines: string[] = [];
let backend: Backend;

/**
 * Serves this source folder as the app, which is why tests can request `/backend.ts`. With `open`,
 * requests need no key of a device.
 */
async function start() {
  backend = await startBackend({
    appFolder: import.meta.dirname,
    log: (line) => lines.push(line),
    open: true,
    operations: {
      [OPERATION]: ({ parameters }) => {
        // An empty plate is refused before anything is stored, so a test can provoke a refusal
        // through ordinary data.
        if (parameters.plate === '') throw new Refusal('InvalidData', 'No plate');
        stored.push(parameters.plate);
        return { Result: { count: stored.length } };
      },
    },
  });
}

afterEach(async () => {
  // The arrays are emptied in place, because the handler and the log function keep pushing to
  // these same arrays.
  await backend.close();
  stored.length = 0;
  lines.length = 0;
});

/**
 * Sends the gzipped JSON to an operation. The result is the parsed answer, or just the status
 * number if the HTTP status is not a success. Refusals by an operation arrive as parsed answers
 * with a StatusName.
 */
async function post(parameters: object, operation = OPERATION, signal?: AbortSignal) {
  const response = await fetch(`${backend.url}/DataServices/MorvellApp/${operation}`, {
    method: 'POST',
    headers: { 'content-encoding': 'gzip' },
    body: gzipSync(JSON.stringify(parameters)),
    signal,
  });
  return response.ok ? response.json() : response.status;
}

test('a repeated request gets the same answer, but is processed only once', async () => {
  await start();
  const check = { plate: 'AB-CD 123', RequestBasisData: { UniqueRequestId: '7' } };
  const first = await post(check);
  expect(first).toMatchObject({ ResponseData: { StatusName: 'OK', StatusMsg: '' }, Result: { count: 1 } });
  // With -5 digits, the times may differ by less than 50,000 ms, half of 10 to the power of 5.
  expect(Date.parse(first.ResponseData.ServerData.DateTime)).toBeCloseTo(Date.now(), -5);
  // The same UniqueRequestId gets the stored answer: the count would be 2 if the handler had run
  // again. The back-end still lists both requests.
  expect(await post(check)).toMatchObject({ ResponseData: { StatusName: 'OK' }, Result: { count: 1 } });
  expect(stored).toEqual(['AB-CD 123']);
  expect(backend.requests).toHaveLength(2);
});

test('failed requests and unknown operations are refused, and can be tried again', async () => {
  await start();
  const check = { plate: '', RequestBasisData: { UniqueRequestId: '7' } };
  expect(await post(check)).toMatchObject({
    ResponseData: { StatusName: 'InvalidData', StatusMsg: 'No plate' },
  });
  // The id is the same as in the refused request, so this only succeeds if a refusal is not kept
  // as the final answer for that id.
  expect(await post({ ...check, plate: 'X' })).toMatchObject({ ResponseData: { StatusName: 'OK' } });
  expect(await post({}, 'Auth/json/Login')).toMatchObject({
    ResponseData: { StatusName: 'UnknownOperation' },
  });
  // Service and Method joined by a slash give the name of the operation. The log line then adds
  // the refusal that this operation got before.
  const given = { Service: 'VehicleCheck/json', Method: 'SetVehicleCheckResultList', Request: '{}' };
  await post({ ReqData: given }, 'Reporting/json/SaveFailedWebserviceCall');
  expect(lines).toEqual([
    `${OPERATION}: refused: InvalidData, No plate`,
    'Auth/json/Login: refused: UnknownOperation, The development back-end does not know it',
    `The app gives up ${OPERATION}: InvalidData, No plate`,
  ]);
});

test.each([
  ['push', '{"RecType":"ORDER"}', 204, ''],
  ['push', '{"RecType":"ORDR"}', 400, /^RecType has to be one of .*ORDER, /],
  ['push', '{"RecType":', 400, /^This is no JSON: /],
  ['messages', '{"Subject":"Gate 3"}', 400, /^A message has a Subject and a Message$/],
  ['tours', '[]', 400, /^The JSON has to be an object$/],
  ['tours', '{}', 400, /^A change is one of renew, /],
  ['tours', '{"addPickup":4711}', 400, /^A change names a task by its id$/],
  ['tours', '{"addPickup":"T4711-4"}', 400, /^There is no tour T4711-4$/],
  ['tours', '{"delete":"T4711-4"}', 400, /^There is no change delete, only renew, /],
])('the command %s with the text %s gets the answer %i: %s', async (command, body, status, sentence) => {
  await start();
  const headers = { 'content-type': 'application/json' };
  const response = await fetch(`${backend.url}/${command}`, { method: 'POST', headers, body });
  expect(response.status).toBe(status);
  // The answer ends with a line break, which has to go, because `$` in these patterns matches only
  // at the very end.
  expect((await response.text()).trimEnd()).toMatch(sentence);
});

test('a test can prepare refusals, failures and lost answers', async () => {
  await start();
  // An operation can be prepared by its last part or by its full name. The prepared outcomes are
  // used up in order, one for each request.
  backend.prepare('SetVehicleCheckResultList', { statusName: 'UniqueRequestInProgress' });
  backend.prepare(OPERATION, { httpStatus: 503 });
  expect(await post({ plate: 'A' })).toMatchObject({
    ResponseData: { StatusName: 'UniqueRequestInProgress' },
  });
  expect(await post({ plate: 'A' })).toBe(503);
  // Neither prepared outcome let the request reach the handler.
  expect(stored).toEqual([]);

  // Here the handler does run, and only its answer gets lost: the fetch fails, yet the plate is
  // stored, as the poll below confirms.
  for (const lost of ['closed', 'half'] as const) {
    backend.prepare(OPERATION, { lost });
    await expect(post({ plate: lost })).rejects.toThrow();
  }
  backend.prepare(OPERATION, { lost: 'silent' });
  const patience = new AbortController();
  const answer = post({ plate: 'silent' }, OPERATION, patience.signal);
  // Nothing ever arrives for a silent loss, so the test waits until the plate is stored. Aborting
  // earlier could stop the request before it is processed.
  await expect.poll(() => stored).toEqual(['closed', 'half', 'silent']);
  patience.abort();
  await expect(answer).rejects.toThrow('aborted');
  expect(await post({ plate: 'A' })).toMatchObject({ ResponseData: { StatusName: 'OK' } });
});

test('files outside the folder of the app are not served', async () => {
  await start();
  // `fetch` would resolve the dot segments before sending, so the path goes out unchanged through
  // `get` of Node.
  const statusOf = (path: string) =>
    new Promise((resolve) => get({ port: backend.port, path }, ({ statusCode }) => resolve(statusCode)));
  // Proves that files inside the folder are served, so the 404s below are due to the paths.
  expect(await statusOf('/backend.ts')).toBe(200);
  for (const path of ['/../package.json', '/%2e%2e/package.json', '/..%2fpackage.json', '/..\\package.json'])
    expect(await statusOf(path)).toBe(404);
});

test('HEAD is answered like GET, without the content', async () => {
  await start();
  const [head, full] = await Promise.all(
    ['HEAD', 'GET'].map((method) => fetch(`${backend.url}/backend.ts`, { method })),
  );
  expect([head.status, head.headers.get('etag')]).toEqual([200, full.headers.get('etag')]);
  expect(await head.text()).toBe('');
  expect((await fetch(`${backend.url}/nothing`, { method: 'HEAD' })).status).toBe(404);
});
