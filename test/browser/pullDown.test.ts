/*
 * Drags a finger down a page with raw touch events, in a browser that emulates a mobile device,
 * and checks that the driver can still go on with the entered vehicle.
 */
import { test as browserTest } from './browserTest';

const test = browserTest.extend('contextOptions', { hasTouch: true, isMobile: true });

test('no entries are lost when the driver pulls a page down', async ({ readyDriver: driver, page }) => {
  await driver.entersVehicle();
  const session = await page.context().newCDPSession(page);
  const send = (type: 'touchStart' | 'touchMove' | 'touchEnd', ...heights: number[]) =>
    session.send('Input.dispatchTouchEvent', { type, touchPoints: heights.map((y) => ({ x: 200, y })) });
  await send('touchStart', 150);
  // Many small steps, from 160 to 640, make a continuous pull.
  for (let y = 160; y < 650; y += 20) await send('touchMove', y);
  // Without `overscroll-behavior-y` in the styles of the app, the browser would now reload the page.
  await send('touchEnd');
  await driver.goesOn('viewVehicleCheckList', 'Departure checklist');
});
