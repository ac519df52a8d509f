import { observable } from 'knockout';
import { mox } from '../../../contracts/mox';
import { ignoreError } from '../../../core/ignoreError';
import { StepResult } from '../../../core/stepResult';
import { waitAtMost } from '../../../core/waitAtMost';
import { whileBusy } from '../../../core/whileBusy';
import type { ModuleDefinition } from '../../../core/workflowDefinition';
import { finalStep, functionSteps, links, viewStep } from '../../../core/workflowTable';
import type { Image } from '../../../model/data/image';
import { runInBackground } from '../../../viewmodel/base/runInBackground';
import type { BaseVm } from '../../../viewmodel/baseVm';

/** The screen orientation that follows the sensor in all four directions. */
const FULL_SENSOR = 10;

/**
 * The maximum time in milliseconds for the driver to answer the permission prompt. Without an answer, the app tries the
 * camera.
 */
const PERMISSION_TIMEOUT = 30_000;

/** Whether another photo is mandatory, both by the photo rule and by the edit state. */
const isIncomplete = ({ image }: BaseVm): boolean =>
  image.acquire() === 'mandatory' && image.editState() === 'mandatory';

/**
 * Whether there is no photo yet, although one is required. The driver can then leave the capture only by cancelling it.
 */
const lacksMandatoryPhoto = (viewmodel: BaseVm): boolean =>
  viewmodel.image.count() < 1 && isIncomplete(viewmodel);

const makeImageCapture = (viewmodel: BaseVm) => {
  const takenPicture = observable('');
  /** True if the app may not use the camera or gets no picture from it. */
  const isCameraRefused = observable(false);
  const turnsWithDevice = (): boolean => !!viewmodel.getSettings('core.camera.autoRotate');
  return {
    takenPicture,
    /** False in a browser, because no page can open the browser's settings for permissions. */
    hasAppSettings: mox.bridge?.platform !== 'web',

    setOrientation(): boolean {
      if (!turnsWithDevice()) return false;
      viewmodel.device.setScreenOrientation(FULL_SENSOR);
      return true;
    },

    resetOrientation: () => turnsWithDevice() && viewmodel.device.setDefaultScreenOrientation(),

    /** Called by the camera button of the device. */
    onTakePicture(): void {
      const { workflow } = viewmodel.module;
      const innermost = workflow.getRecursiveWorkflow();
      if (innermost.getCurrentStepId() === 'viewCamera') innermost.resolveCurrentStep(new StepResult('next'));
    },

    async requestCamera(): Promise<boolean> {
      const asking = viewmodel.device.requestPermissions(['camera']);
      const isGranted = await waitAtMost(PERMISSION_TIMEOUT, asking, true);
      isCameraRefused(!isGranted);
      return isGranted;
    },

    async takePicture(): Promise<boolean> {
      let image = '';
      try {
        ({ image } = await viewmodel.image.takePicture());
      } finally {
        isCameraRefused(!image);
      }
      if (image) takenPicture(image);
      return !!image;
    },

    /**
     * Whether the driver may cancel the capture. If a required photo is missing and the camera does not work, this is
     * always allowed.
     */
    mayAbort(): boolean {
      const { allowAbort, hasCamera } = viewmodel.image;
      return allowAbort() || (isIncomplete(viewmodel) && (isCameraRefused() || !hasCamera()));
    },

    rotatePicture: (photo: Image, degrees: number): Promise<void> =>
      whileBusy(true, async () => {
        photo.content = await viewmodel.image.rotatePicture(photo.content, degrees, false);
      }),
  };
};

type ImageCapture = BaseVm & ReturnType<typeof makeImageCapture>;

const headerOf = ({ image }: BaseVm) => ({ header: image.imageCaptureHeader() });

/** Releases the camera and the screen orientation, whichever way the driver leaves the capture. */
function releaseCamera(viewmodel: ImageCapture): void {
  Promise.resolve(viewmodel.resetOrientation()).catch(ignoreError);
  viewmodel.image.unbindCamera();
}

/**
 * The pages on which the driver takes photos, looks at them and deletes them. The caller must prepare `image` before,
 * with the photo rule and the photos so far.
 */
export const imageCapture: ModuleDefinition = {
  extendViewmodel: makeImageCapture,
  defineWorkflow: () => ({
    steps: [
      ...functionSteps<ImageCapture>({
        checkShow: ({ image }) => image.acquire() !== 'no' || image.count() > 0,
        checkMandatory: ({ image }) => image.acquire() === 'mandatory',
        checkImagePool: ({ image }) => image.useImagePool(),
        cameraAbortIcon: (viewmodel) =>
          viewmodel.image.cameraAbortIcon(
            lacksMandatoryPhoto(viewmodel) ? 'mox_icons_cancel' : 'mox_icons_photo',
          ),
        requestPermission: (viewmodel) => viewmodel.requestCamera(),
        cameraSetOrientation: (viewmodel) => viewmodel.setOrientation(),
        cameraTakePicture: (viewmodel) => viewmodel.takePicture(),
        cameraPlayShutterSound: (viewmodel) => runInBackground(viewmodel.playAudio('camerashutter')),
        cameraAddPicture: (viewmodel) =>
          viewmodel.image.addPictureToImageList(viewmodel.takenPicture(), true),
        cameraResetOrientation: (viewmodel) => viewmodel.resetOrientation(),
        cameraUnbind: ({ image }) => image.unbindCamera(),
        cameraCheckGuided: ({ image }) => image.acquireMode() === 'guided',
        cameraCheckAutoOptional: ({ image }) => image.acquire() === 'optional' && image.autoOptional(),
        cameraCheckMandatory: ({ image }) => image.acquire() === 'mandatory',
        cameraCheckAbort: lacksMandatoryPhoto,
        listCheckAbort: lacksMandatoryPhoto,
        checkAcquireState: ({ image }) => image.acquire(),
        removeImage: ({ image }) => image.deleteImage(image.activeImage()),
        checkCameraAfterRemove: (viewmodel) =>
          viewmodel.image.acquireMode() === 'guided' && isIncomplete(viewmodel),
        checkPrevAllowed: ({ image }) => image.allowAbort(),
        checkAbortAllowed: (viewmodel) => viewmodel.mayAbort(),
      }),
      { id: 'imagePool', type: 'workflowStep', params: { workflow: () => 'imagePoolWf' } },
      viewStep('viewMissingPermission', 'modules/cameraPermission'),
      viewStep('viewCamera', 'modules/camera'),
      viewStep('viewGuided', 'modules/imageCaptureGuided', { includes: headerOf }),
      viewStep('viewList', 'modules/imageCaptureList', { includes: headerOf }),
      {
        id: 'confirmRemove',
        type: 'moduleStep',
        params: {
          route: () => 'confirm',
          moduleParams: { title: 'imageCapture.title', text: ['imageCapture.deleteImage'] },
        },
        omitPush: true,
      },
      viewStep('viewConfirmAbort', 'modules/confirmAbort'),
      {
        ...finalStep,
        params: {
          func: (viewmodel: ImageCapture, prevResult: unknown) => {
            releaseCamera(viewmodel);
            return prevResult;
          },
        },
      },
    ],
    flow: links(
      ['start', 'every', 'checkShow'],
      ['checkShow', true, 'checkMandatory'],
      ['checkShow', 'every', 'finish', 'next'],
      ['checkMandatory', true, 'checkImagePool'],
      ['checkMandatory', 'every', 'viewList'],
      ['checkImagePool', true, 'imagePool'],
      ['checkImagePool', 'every', 'cameraAbortIcon'],
      ['imagePool', 'next', 'cameraCheckMandatory'],
      ['imagePool', 'every', 'cameraAbortIcon'],
      ['cameraAbortIcon', 'every', 'requestPermission'],
      ['requestPermission', false, 'viewMissingPermission'],
      ['requestPermission', 'every', 'cameraSetOrientation'],
      ['viewMissingPermission', 'next', 'requestPermission'],
      ['viewMissingPermission', 'every', 'cameraCheckAbort'],
      ['cameraSetOrientation', 'every', 'viewCamera'],
      ['viewCamera', 'next', 'cameraTakePicture'],
      ['viewCamera', 'every', 'cameraCheckAbort'],
      ['cameraTakePicture', true, 'cameraPlayShutterSound'],
      ['cameraTakePicture', 'every', 'prev:viewCamera'],
      ['cameraPlayShutterSound', 'every', 'cameraAddPicture'],
      ['cameraAddPicture', 'every', 'cameraCheckGuided'],
      ['cameraCheckGuided', true, 'viewGuided'],
      ['cameraCheckGuided', 'every', 'cameraCheckAutoOptional'],
      ['cameraCheckAutoOptional', true, 'cameraAbortIcon'],
      ['cameraCheckAutoOptional', 'every', 'cameraCheckMandatory'],
      ['cameraCheckMandatory', true, 'cameraAbortIcon'],
      ['cameraCheckMandatory', 'every', 'cameraResetOrientation'],
      ['cameraCheckAbort', true, 'checkAbortAllowed'],
      ['cameraCheckAbort', 'every', 'cameraResetOrientation'],
      ['viewGuided', 'next', 'checkAcquireState'],
      ['viewGuided', 'prev', 'confirmRemove'],
      ['viewGuided', 'every', 'checkAbortAllowed'],
      ['checkAcquireState', 'mandatory', 'checkImagePool'],
      ['checkAcquireState', 'no', 'finish', 'next'],
      ['checkAcquireState', 'every', 'cameraResetOrientation'],
      ['cameraResetOrientation', 'every', 'cameraUnbind'],
      ['cameraUnbind', 'every', 'viewList'],
      ['viewList', 'camera', 'checkImagePool'],
      ['viewList', 'remove', 'confirmRemove'],
      ['viewList', 'next', 'finish', 'next'],
      ['viewList', 'prev', 'listCheckAbort'],
      // If the driver goes back from an empty list, the capture is cancelled. Otherwise it would end as finished,
      // without the required photo.
      ['listCheckAbort', true, 'checkAbortAllowed'],
      ['listCheckAbort', 'every', 'checkPrevAllowed'],
      ['viewList', 'every', 'checkAbortAllowed'],
      ['checkPrevAllowed', true, 'finish', 'prev'],
      ['checkPrevAllowed', 'every', 'prev'],
      ['confirmRemove', 'next', 'removeImage'],
      ['confirmRemove', 'every', 'prev'],
      ['removeImage', 'every', 'checkCameraAfterRemove'],
      ['checkCameraAfterRemove', true, 'checkImagePool'],
      ['checkCameraAfterRemove', 'every', 'cameraResetOrientation'],
      ['checkAbortAllowed', true, 'viewConfirmAbort'],
      ['checkAbortAllowed', 'every', 'prev'],
      ['viewConfirmAbort', 'next', 'finish', 'abort'],
      ['viewConfirmAbort', 'every', 'prev'],
    ),
  }),
};
