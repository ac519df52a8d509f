import type { CDPSession } from 'playwright-core';

/** A finger throws what is under it upwards, or down with a negative speed; in pixels per millisecond. */
export async function fling(session: CDPSession, speed: number): Promise<void> {
  const start = Date.now() / 1000;
  const send = (type: 'touchStart' | 'touchMove' | 'touchEnd', time: number) =>
    session.send('Input.dispatchTouchEvent', {
      type,
      // The browser takes the speed from these, however slow the machine is.
      timestamp: start + time / 1000,
      touchPoints: type === 'touchEnd' ? [] : [{ x: 200, y: 300 + speed * (50 - time) }],
    });
  await send('touchStart', 0);
  for (let time = 10; time <= 100; time += 10) await send('touchMove', time);
  await send('touchEnd', 100);
}
