import { expect, test, vi } from 'vitest';
import { imageCapture } from './imageCapture';

test('the camera is tried when nobody says whether it may be used', async () => {
  vi.useFakeTimers();
  const device = { requestPermissions: () => new Promise<boolean>(() => undefined) };
  const members = imageCapture.extendViewmodel!({ device } as never, {});
  const { requestCamera } = members as { requestCamera(): Promise<boolean> };
  const asking = requestCamera();
  await vi.advanceTimersByTimeAsync(30_000);
  expect(await asking).toBe(true);
  vi.useRealTimers();
});
