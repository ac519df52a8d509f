import type { Page } from 'playwright-core';
import { expect, pictureFile, test } from './browserTest';

test('the app gets the state of the battery, and its changes', async ({ openApp, page }) => {
  await page.addInitScript(() => {
    // The level is a fraction as in the browser's battery interface; 0.504 is expected to arrive
    // as the whole percentage 50.
    const battery = Object.assign(new EventTarget(), { charging: true, level: 0.504 });
    Object.assign(navigator, { getBattery: async () => battery });
  });
  await openApp();
  const [first, changed] = await page.evaluate(async () => {
    const battery = window.mox.platform.battery!;
    const first = await battery.getState();
    // The listener is added before the change is dispatched below, otherwise the event could be
    // missed and the promise would never resolve.
    const event = new Promise((resolve) => {
      battery.addListener('state', resolve);
    });
    // `getBattery` returns the same object on each call, so changing it here changes what the app
    // has been given.
    const manager = await (navigator as unknown as { getBattery(): Promise<EventTarget> }).getBattery();
    Object.assign(manager, { charging: false }).dispatchEvent(new Event('chargingchange'));
    return [first, await event];
  });
  expect(first).toMatchObject({ present: true, level: 50, status: 'charging', plugged: 'ac' });
  expect(changed).toMatchObject({ status: 'discharging', plugged: 'not-plugged' });
});

test('the app gets positions between `start` and `stop`, and the state shows it', async ({
  openApp,
  context,
}) => {
  const page = await openApp();
  const readState = () => page.evaluate(() => window.mox.platform.location!.getState());
  expect(await readState()).toMatchObject({ enabledState: 'enabled', activityState: 'stopped' });

  // Permission and position are set before `start`, so that the position request can be answered
  // without a prompt.
  await context.grantPermissions(['geolocation']);
  await context.setGeolocation({ latitude: 48.1, longitude: 11.5, accuracy: 7 });
  const fix = await page.evaluate(async () => {
    const location = window.mox.platform.location!;
    const event = new Promise((resolve) => {
      location.addListener('location', resolve);
    });
    await location.start({ powerSavingEnabled: false });
    return event;
  });
  expect(fix).toMatchObject({ latitude: 48.1, longitude: 11.5, accuracy: 7, live: true });
  // A precision of -5 allows a difference of less than 50,000 milliseconds, so this only checks
  // that the time is a current one in milliseconds.
  expect((fix as { time: number }).time).toBeCloseTo(Date.now(), -5);
  expect((await readState()).timeToFirstFix).toBeGreaterThanOrEqual(0);
  await page.evaluate(() => window.mox.platform.location!.stop());
  expect(await readState()).toMatchObject({ activityState: 'stopped' });
});

/** Opens the code reader. `readScans` returns the codes, or "given up" if the reader was closed. */
async function startScan(page: Page) {
  await page.evaluate(() => {
    const scanner = window.mox.platform.scanner!;
    // A new array for each start, so a second scan on the same page does not see the codes of the
    // first.
    const scans: unknown[] = [];
    Object.assign(window, { scans });
    scanner.addListener('scan', (scan) => scans.push(scan));
    // Not awaited inside the page, because the promise may stay open while the reader is shown. A
    // rejection is recorded as an entry, so the tests can poll for it like for a code.
    scanner
      .startCameraScanner({ orientation: 'landscape', torchButton: true, torchEnabled: false })
      .catch(() => scans.push('given up'));
  });
  await page.locator('dialog').waitFor();
}
const readScans = () => (window as unknown as { scans: unknown[] }).scans;

test('codes can be typed if the browser cannot read them', async ({ openApp }) => {
  const page = await openApp();
  await startScan(page);
  await page.screenshot({ path: pictureFile('code typed') });
  // The surrounding spaces must be gone from the reported code.
  await page.keyboard.type(' 4711 ');
  await page.keyboard.press('Enter');
  await expect.poll(() => page.evaluate(readScans)).toEqual([{ type: 'typed', data: '4711' }]);

  await startScan(page);
  await page.keyboard.type('4712');
  // Closing discards the typed 4712: the list holds only 'given up'.
  await page.getByLabel('Close').click();
  await page.locator('dialog').waitFor({ state: 'detached' });
  await expect.poll(() => page.evaluate(readScans)).toEqual(['given up']);
});

test('the camera is switched off when it has read a code', async ({ openApp, page }) => {
  await page.addInitScript(() => {
    const canvas = document.createElement('canvas');
    const context = canvas.getContext('2d')!;
    // A canvas stream delivers a new frame only when the canvas is painted, so it is repainted
    // every 20 milliseconds to keep the video running.
    setInterval(() => {
      context.fillStyle = '#3a6';
      context.fillRect(0, 0, 300, 150);
    }, 20);
    const stream = canvas.captureStream();
    navigator.mediaDevices.getUserMedia = async () => stream;
    class BarcodeDetector {
      static getSupportedFormats = async () => ['qr_code'];
      async detect(video: HTMLVideoElement) {
        // Fails as long as the video has no size, so a reader that asks too early gets an error
        // instead of an empty result.
        if (!video.videoWidth) throw new Error('No picture');
        // The page title serves as a switch: no code is found until the test sets it to 'code',
        // which leaves time for the screenshot.
        return document.title === 'code' ? [{ format: 'qr_code', rawValue: 'AB-CD 123' }] : [];
      }
    }
    Object.assign(window, { BarcodeDetector, stream });
  });
  await openApp();
  await startScan(page);
  await page.waitForFunction(() => document.querySelector('video')!.videoWidth > 0);
  await page.screenshot({ path: pictureFile('code by camera') });
  await page.evaluate(() => {
    document.title = 'code';
  });
  await page.locator('dialog').waitFor({ state: 'detached' });
  await expect.poll(() => page.evaluate(readScans)).toEqual([{ type: 'qr_code', data: 'AB-CD 123' }]);
  const states = await page.evaluate(() =>
    (window as unknown as { stream: MediaStream }).stream.getTracks().map(({ readyState }) => readyState),
  );
  // The canvas stream has a single video track, and 'ended' shows that it was stopped, not just
  // hidden with the dialog.
  expect(states).toEqual(['ended']);
});
