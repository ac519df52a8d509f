/*
 * Runs the transport module in a real browser page and checks how each kind of ending is reported:
 * a full answer, an HTTP error status, a connection that breaks off, a timeout, an unusable url
 * and a binary download. `send` carries a request into the page, where defaults apply to whatever
 * the case leaves out, and brings back plain data to compare. What the back-end does is prepared
 * before the request that needs it, so the order of these pairs matters.
 */
import type { HttpRequest } from '../../src/model/webservice/transport';
import { test as browserTest, expect } from './browserTest';

type Module = typeof import('../../src/model/webservice/transport');

// The test itself provides the empty page. So the browser does not know that the page comes from this machine, and only
// lets it connect to the back-end here with this permission.
const test = browserTest.extend('contextOptions', { permissions: ['local-network-access'] });

test('the page reports the progress of a request, and how it has ended', async ({ backend, loadModule }) => {
  const heartbeat = 'Auth/json/Heartbeat';
  const module = await loadModule<Module>('src/model/webservice/transport.ts');
  const send = (request: Partial<HttpRequest> = {}) =>
    module.evaluate(
      async ({ sendFromPage }, request) => {
        // Progress can be reported many times for one request. The set keeps one entry per step,
        // in the order of the first reports, so the order can be compared exactly.
        const steps = new Set<string>();
        const follow = (step: string) => () => steps.add(step);
        const progress = {
          sent: follow('sent'),
          allSent: follow('allSent'),
          received: follow('received'),
          allReceived: follow('allReceived'),
        };
        const { response, ...answer } = await sendFromPage({ ...request, progress });
        const text = response instanceof ArrayBuffer ? `${response.byteLength} bytes` : response;
        return { ...answer, text, steps: [...steps] };
      },
      {
        method: 'POST',
        url: `${backend.url}/DataServices/MorvellApp/${heartbeat}`,
        headers: { 'Content-Type': 'application/json' },
        body: '{"Reqdata":"ä"}',
        responseType: 'text',
        timeout: 60_000,
        ...request,
      } as HttpRequest,
    );

  backend.prepare(heartbeat, { answer: {} });
  expect(await send()).toMatchObject({
    outcome: 'done',
    status: 200,
    contentType: 'application/json',
    text: expect.stringContaining('"StatusName":"OK"'),
    steps: ['sent', 'allSent', 'received', 'allReceived'],
  });
  expect(backend.requests[0].parameters).toEqual({ Reqdata: 'ä' });

  // An error status still counts as `done`, because an answer has arrived. `outcome` tells about
  // the transfer, `status` about the answer.
  backend.prepare(heartbeat, { httpStatus: 503 });
  expect(await send()).toMatchObject({ outcome: 'done', status: 503 });
  backend.prepare(heartbeat, { answer: {}, lost: 'half' });
  expect(await send()).toMatchObject({ outcome: 'error' });
  backend.prepare(heartbeat, { answer: {}, lost: 'silent' });
  // No answer comes here, so the status stays 0. The short timeout replaces the default of 60
  // seconds.
  expect(await send({ timeout: 300 })).toMatchObject({ outcome: 'timeout', status: 0 });
  // `b` is not a port number, so the url cannot be parsed. Even this has to come back as an
  // outcome, not as a rejected promise.
  expect(await send({ url: 'https://a:b/' })).toMatchObject({ outcome: 'error' });

  // `undefined` has to be given explicitly to replace the default body, because a GET request must
  // not have one.
  const download = { method: 'GET', url: `${backend.url}/images/icon.svg`, body: undefined } as const;
  expect(await send({ ...download, responseType: 'arraybuffer' })).toMatchObject({
    outcome: 'done',
    text: expect.stringMatching(/^\d+ bytes$/),
  });
});
