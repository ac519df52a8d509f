import type { CDPSession } from 'playwright-core';

/**
 * Moves a finger quickly over the page and lifts it, so that the content continues to scroll.
 *
 * @param speed in pixels per millisecond; positive if the finger moves up
 */
export async function fling(session: CDPSession, speed: number): Promise<void> {
  const start = Date.now() / 1000;
  const send = (type: 'touchStart' | 'touchMove' | 'touchEnd', time: number) =>
    session.send('Input.dispatchTouchEvent', {
      type,
      // The browser computes the speed from these times, however slow the machine is.
      timestamp: start + time / 1000,
      touchPoints: type === 'touchEnd' ? [] : [{ x: 200, y: 300 + speed * (50 - time) }],
    });
  await send('touchStart', 0);
  for (let time = 10; time <= 100; time += 10) await send('touchMove', time);
  await send('touchEnd', 100);
}
