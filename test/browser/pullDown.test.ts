import { test as browserTest } from './browserTest';

const test = browserTest.extend('contextOptions', { hasTouch: true, isMobile: true });

test('who pulls a page down keeps what he has entered', async ({ readyDriver: driver, page }) => {
  await driver.entersVehicle();
  const session = await page.context().newCDPSession(page);
  const send = (type: 'touchStart' | 'touchMove' | 'touchEnd', ...heights: number[]) =>
    session.send('Input.dispatchTouchEvent', { type, touchPoints: heights.map((y) => ({ x: 200, y })) });
  await send('touchStart', 150);
  for (let y = 160; y < 650; y += 20) await send('touchMove', y);
  // The browser would load the app again.
  await send('touchEnd');
  await driver.goesOn('viewVehicleCheckList', 'Departure checklist');
});
