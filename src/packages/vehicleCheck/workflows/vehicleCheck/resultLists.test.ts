/*
 * Runs step functions of the result list directly, without the workflow engine, and follows photos
 * from the capture page into a recorded status. The steps share one view model, so the order of
 * the calls matters: load the photos, add one, then save, or remove and save.
 */
import { expect, test } from 'vitest';
import { Container } from '../../../../core/dependencyInjection';
import type { StepFunction } from '../../../../core/workflowTable';
import { MdStatusVehicleCheck } from '../../../../masterData/mdStatusVehicleCheck';
import { Image } from '../../../../model/data/image';
import { startCapture } from '../../../../viewmodel/image/testing/startCapture';
import { shownAt, startCheck, statusesOf, tap } from '../../../../viewmodel/vehicleCheck/testing/startCheck';
import { resultLists } from './resultLists';

test('photos that the driver removes in the result list do not come back', async () => {
  const { photos: image } = startCapture();
  await Container.get(MdStatusVehicleCheck).initialize();
  const { check: vehicleCheck, parent } = startCheck();
  Object.assign(parent, { image });
  const place = 'truck/engine/oilLevelEngine';
  tap(vehicleCheck, place);
  const [status] = statusesOf(vehicleCheck);
  // These two members are enough for the three photo steps. The getter returns the status that the
  // tap recorded.
  const viewmodel = { vehicleCheck, savedActiveStatusFromResultView: () => status };
  const run = (stepId: string) => {
    const { params } = resultLists.steps.find(({ id }) => id === stepId)!;
    return (params.func as StepFunction<object>)(viewmodel, undefined, undefined);
  };

  run('getImageResultList');
  image.addImageToImageList(new Image());
  run('saveImagesResultList');
  expect([status.image.length, shownAt(vehicleCheck, place)]).toEqual([1, ['checked', 1, 'ADDED', 'image']]);

  // The second round starts with the one saved photo and adds another. Removing and then saving is
  // the order that the flow takes on abort if the status stays, so the count must drop from 1 to
  // 0.
  run('getImageResultList');
  image.addImageToImageList(new Image());
  run('removeImagesResultList');
  run('saveImagesResultList');
  expect([status.image.length, shownAt(vehicleCheck, place)]).toEqual([0, ['checked', 1, 'ADDED']]);
});
