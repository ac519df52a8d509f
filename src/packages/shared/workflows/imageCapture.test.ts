/*
 * Checks what happens when the camera or its permission is not available. The tests build the
 * members of the capture on a reduced view model and call them and the step functions directly, so
 * no page is opened and no workflow runs.
 */
import { expect, test, vi } from 'vitest';
import type { StepFunction } from '../../../core/workflowTable';
import { Image } from '../../../model/data/image';
import { startCapture } from '../../../viewmodel/image/testing/startCapture';
import { imageCapture } from './imageCapture';

test('the app tries the camera if the permission prompt is not answered', async () => {
  vi.useFakeTimers();
  // This promise never settles, like a prompt that the driver ignores. Only the time limit can end
  // the wait.
  const device = { requestPermissions: () => new Promise<boolean>(() => undefined) };
  const members = imageCapture.extendViewmodel!({ device } as never, {});
  const { requestCamera } = members as { requestCamera(): Promise<boolean> };
  const asking = requestCamera();
  await vi.advanceTimersByTimeAsync(30_000);
  expect(await asking).toBe(true);
  vi.useRealTimers();
});

test.each([
  ['gives no picture', 'takePicture'],
  ['must not be used', 'requestCamera'],
] as const)('if the camera %s, the driver can leave a capture that must not be cancelled', async (_, use) => {
  const mandatory = [{ subject: 'VEHICLE_DAMAGE', count: 2 }];
  const { photos: image } = startCapture({ rules: { vehicleCheck: { mandatory, allowAbort: false } } });
  image.initRule('vehicleCheck');
  image.addImageToImageList(new Image());
  image.takePicture = async () => ({ image: '' });
  const viewmodel = { image, device: { requestPermissions: async () => false } };
  const members = imageCapture.extendViewmodel!(viewmodel as never, {}) as Record<
    typeof use,
    () => Promise<boolean>
  >;
  const { steps } = imageCapture.defineWorkflow();
  // Runs the function of one step as the workflow would, with the members of the capture merged
  // into the view model.
  const ask = (stepId: string) => {
    const { params } = steps.find(({ id }) => id === stepId)!;
    return (params.func as StepFunction<object>)({ ...viewmodel, ...members }, undefined, undefined);
  };
  // One of two mandatory photos exists, the rule forbids cancelling, and the camera has not failed
  // yet, so there is no way out.
  expect(ask('checkAbortAllowed')).toBe(false);
  await members[use]();
  // The driver can get from the camera to the list of photos, and from there out of the capture.
  expect([ask('cameraCheckAbort'), ask('checkAbortAllowed')]).toEqual([false, true]);
});
