/*
 * Uses the key store and the plugins of the platform as the app finds them in a browser, through
 * `window.mox`. Data must outlive a reload, and links and permission prompts must end in a defined
 * way. Whatever changes the page from outside, such as test plugins, a fake clock or init scripts,
 * is set up before `openApp`, because it has to be there when the page loads.
 */
import { addTestPlugin } from '../../platform/testing/page';
import { expect, test } from './browserTest';

test('keys and files are still there after a reload, and the keys are encrypted on the disk', async ({
  openApp,
}) => {
  const page = await openApp();
  const stored = await page.evaluate(async () => {
    const { keyStore, platform } = window.mox;
    // The second key is saved only to be removed, so that the test can see after the reload that a
    // removal lasts too.
    await Promise.all([keyStore!.save('device', 'secret'), keyStore!.save('other', 'x')]);
    await keyStore!.remove('other');
    await platform.file!.writeFile({ uri: 'file:///data/a/b.txt', encoding: 'utf-8', data: 'Größe' });
    const opening = indexedDB.open('keyStore');
    await new Promise((resolve) => {
      opening.onsuccess = resolve;
    });
    // Reads the database directly, past the key store, to see what is really stored.
    const request = opening.result.transaction('entries').objectStore('entries').getAll();
    await new Promise((resolve) => {
      request.onsuccess = resolve;
    });
    // The first record is the key for the encryption, the second the encrypted entry. Scripts can
    // use a key that is not extractable, but cannot export it.
    const [key, text] = request.result;
    return { extractable: key.extractable, text: new TextDecoder().decode(text.content) };
  });
  expect(stored.extractable).toBe(false);
  expect(stored.text).not.toContain('secret');

  await page.reload();
  const found = await page.evaluate(async () => {
    const { keyStore, platform } = window.mox;
    const file = await platform.file!.readFile({ uri: 'file:///data/a/b.txt', encoding: 'utf-8' });
    return [await keyStore!.load('device'), await keyStore!.load('other'), file];
  });
  expect(found).toEqual(['secret', undefined, 'Größe']);
});

test('the id of the browser stays the same, and is long enough for unique message ids', async ({
  openApp,
}) => {
  const page = await openApp();
  const readId = () =>
    page.evaluate(async () => (await window.mox.platform.device!.getDeviceInfo()).uniqueDeviceNo);
  // Read before the reload and compared with a second reading after it: an id that is created at
  // each start would differ.
  const id = await readId();
  expect(id).toMatch(/^[0-9A-Z]{26,}$/);
  await page.reload();
  expect(await readId()).toBe(id);
});

test('a link that would run a script in this page is not opened', async ({ openApp }) => {
  const page = await openApp();
  const outcomes = await page.evaluate(async () => {
    const { device } = window.mox.platform;
    const uris = [
      'javascript:document.title="taken"',
      ' javascript:1',
      'data:text/html,x',
      'file:///etc/hosts',
    ];
    return Promise.all(uris.map((uri) => device!.launchUri({ uri }).catch((error) => error.message)));
  });
  // The set has a single element only if all four links fail with this message. A link that was
  // opened would add another value.
  expect(new Set(outcomes)).toEqual(new Set(['Not available in a browser']));
});

test('a permission prompt that nobody answers does not block the start', async ({
  openApp,
  page,
  context,
}) => {
  await context.clearPermissions();
  await page.clock.install();
  // This replacement never calls back, like a prompt that stays open. The title tells the test
  // that the app has asked.
  await page.addInitScript(() => {
    navigator.geolocation.getCurrentPosition = () => {
      document.title = 'asked';
    };
  });
  await openApp();
  // Not awaited yet, as the answer comes only after the clock has moved.
  const states = page.evaluate(() => window.mox.platform.app!.requestPermissions(['location']));
  await page.waitForFunction(() => document.title === 'asked');
  // The clock may move only after the app has asked; before that, its time limit might not be
  // running yet.
  await page.clock.fastForward(10_000);
  expect((await states).location).not.toBe('granted');
});

test('a test can add its own plugins to the page', async ({ openApp, page }) => {
  const payment = await addTestPlugin(page, 'Payment', { sendRequest: { accepted: true } });
  await addTestPlugin(page, 'Printer');
  await openApp();
  // Not awaited here, because the page itself waits for the event that is emitted below.
  const received = page.evaluate(async () => {
    const { _payment, _printer } = window.mox.platform;
    if (!_printer) throw new Error('No printer');
    const event = new Promise((resolve) => {
      _payment!.addListener('response', resolve);
    });
    return [await _payment!.sendRequest({ amount: 7 }), await event];
  });
  // Once this call has arrived, the listener is in place too, as the page adds it first. So the
  // event cannot be missed.
  await expect.poll(payment.calls).toEqual([{ operation: 'sendRequest', args: { amount: 7 } }]);
  await payment.emit('response', { paid: true });
  expect(await received).toEqual([{ accepted: true }, { paid: true }]);
});
