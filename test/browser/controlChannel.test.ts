/*
 * Runs the control channel in an empty page against the WebSocket of the test's own back-end. The
 * function start configures it with servers and a private key, keeps its events in the page, and
 * returns functions that read the current state or the events so far. The back-end only accepts a
 * device whose public key it knows, so a test imports the key before start, or omits that to see
 * the device refused.
 */
import type { JSHandle } from 'playwright-core';
import type { ControlChannelServer } from '../../platform/plugins';
import { ECDSA } from '../../src/model/webservice/auth/crypto';
import { test as browserTest, expect, stopClock } from './browserTest';

type Module = typeof import('../../platform/browser/controlChannel');

// The test itself provides the empty page. So the browser does not know that the page comes from this machine, and only
// lets it connect to the back-end here with this permission.
const test = browserTest.extend('contextOptions', { permissions: ['local-network-access'] });

const PATH = '/DataServices/QORE/ws/controlChannel';

const key = await ECDSA.generateKey(ECDSA.Algorithm.ES256);
const jwk = await ECDSA.toPrivateJWK(key);
/**
 * Takes the private part "d" out of the key. The page gets the whole key to prove its identity,
 * the back-end only the public part.
 */
const { d: _secret, ...publicJwk } = { ...jwk, kid: await ECDSA.calculateThumbprint(key) };

/** Runs the plugin in the page, and collects its events. */
async function start(module: JSHandle<Module>, servers: ControlChannelServer[]) {
  // A handle leaves the object in the page. Its function could not be copied to the test, and the
  // list has to keep growing there.
  const plugin = await module.evaluateHandle(
    async ({ controlChannel }, configuration) => {
      const events: [string, unknown][] = [];
      const operations = controlChannel((name, record) => events.push([name, record]));
      await operations.configure(configuration);
      return { events, getState: operations.getState };
    },
    { servers, jwk, uniqueDeviceNo: 'WEB1', deviceNo: '4711', translations: {} },
  );
  return {
    readState: () => plugin.evaluate(({ getState }) => (getState({}) as { state: string }).state),
    // Events without a state appear as undefined, so an unexpected one also changes the list.
    readStates: () =>
      plugin.evaluate(({ events }) => events.map(([, record]) => (record as { state?: string })?.state)),
    readMessages: () =>
      plugin.evaluate(({ events }) =>
        events.flatMap(([name, record]) => (name === 'message' ? [record] : [])),
      ),
  };
}

test('pushes of the back-end arrive, even after the connection was lost', async ({ backend, loadModule }) => {
  const url = backend.url.replace('http', 'ws') + PATH;
  const module = await loadModule<Module>('platform/browser/controlChannel.ts');
  backend.state.devices.importPublicKey(publicJwk);
  const { readState, readMessages } = await start(module, [
    { mode: 'webSocket', webSocketUrl: '' },
    { mode: 'webSocket', webSocketUrl: url },
  ]);
  await expect.poll(readState).toBe('connected');
  expect(backend.pushes.devices).toMatchObject([{ Device: { No: '4711', UniqueNo: 'WEB1' } }]);
  backend.pushes.push({ RecType: 'ORDER', RecData: '{}' });
  await expect.poll(readMessages).toEqual([{ RecType: 'ORDER', RecData: '{}' }]);

  backend.pushes.disconnect();
  // Without this step, the next check could still see the old connection and pass before it was
  // lost.
  await expect.poll(readState).not.toBe('connected');
  await expect.poll(readState).toBe('connected');
  const pushing = await fetch(`${backend.url}/push`, {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: '{"RecType":"MESSAGE"}',
  });
  expect(pushing.status).toBe(204);
  // The list still holds the first message, so 2 means that the new one arrived once and the old
  // one was not repeated.
  await expect.poll(readMessages).toHaveLength(2);
});

test('a device that cannot prove its identity is never shown as connected', async ({
  backend,
  loadModule,
  page,
}) => {
  await stopClock(page);
  const url = backend.url.replace('http', 'ws') + PATH;
  const module = await loadModule<Module>('platform/browser/controlChannel.ts');
  const { readStates } = await start(module, [{ mode: 'webSocket', webSocketUrl: url }]);
  // The whole list of states is compared, so even a short "connected" between two checks would be
  // noticed.
  const tries = ['disconnected', 'connecting', 'disconnected'];
  await expect.poll(readStates).toEqual(tries);
  // The clock is stopped, so the second attempt can only come when the test lets time pass.
  await page.clock.runFor(2000);
  await expect.poll(readStates).toEqual([...tries, ...tries]);
  await page.clock.runFor(1000);
  // Another second must not bring a third attempt.
  expect(await readStates()).toEqual([...tries, ...tries]);
  expect(backend.pushes.devices).toEqual([]);
});

test('on Wi-Fi, the device connects to the address for Wi-Fi', async ({ backend, loadModule, page }) => {
  // Such a script only affects pages loaded later, so it has to be added before the module is
  // loaded.
  await page.addInitScript(() => {
    const connection = Object.assign(new EventTarget(), { type: 'wifi' });
    // The property of the browser is read-only, so a plain assignment would not replace it.
    Object.defineProperty(navigator, 'connection', { value: connection });
  });
  const module = await loadModule<Module>('platform/browser/controlChannel.ts');
  backend.state.devices.importPublicKey(publicJwk);
  // Only the last address leads to the back-end. The first is not meant for Wi-Fi, and the second
  // requires a network name, while the connection defined above tells only its type.
  const { readState } = await start(module, [
    { mode: 'webSocket', webSocketUrl: 'ws://localhost:1/' },
    { mode: 'webSocket', networkType: 'wifi', networkName: 'Hall 1', webSocketUrl: 'ws://localhost:2/' },
    { mode: 'webSocket', networkType: 'wifi', webSocketUrl: backend.url.replace('http', 'ws') + PATH },
  ]);
  await expect.poll(readState).toBe('connected');
});
