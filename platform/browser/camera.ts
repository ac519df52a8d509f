import { fitPicture } from '../../src/core/pictures';
import { waitAtMost } from '../../src/core/waitAtMost';
import type { PluginFactory } from '../bridge';
import { CameraPreview, type PictureLimits, type PreviewPlace } from './cameraPreview';

const chooser = Object.assign(document.createElement('input'), { type: 'file', accept: 'image/*' });

/** Milliseconds to wait for a picture of the camera, or for a chosen file after the driver has come back. */
const TIMEOUT = 3000;

/** Lets the driver choose a picture. Resolves with undefined if they choose none. */
function chooseFile(): Promise<File | undefined> {
  if (navigator.userActivation?.isActive === false)
    throw new Error('The browser offers files only after a touch');
  return new Promise((resolve) => {
    chooser.value = '';
    chooser.onchange = () => resolve(chooser.files?.[0]);
    chooser.oncancel = () => resolve(undefined);
    chooser.click();
    // Some browsers do not report that the driver has closed the file chooser without a choice. The next touch of the
    // page shows it. But the driver may also touch the page before the chooser opens, or while the chosen photo is
    // still on its way. So a touch only counts if, some seconds later, the page has the focus and no photo has arrived.
    const awaitTouch = () => window.addEventListener('pointerdown', leave, { once: true });
    const leave = () => setTimeout(() => (document.hasFocus() ? resolve(undefined) : awaitTouch()), TIMEOUT);
    setTimeout(awaitTouch, TIMEOUT);
  });
}

async function choosePicture({ maxWidth, maxHeight, quality }: PictureLimits): Promise<string> {
  const file = await chooseFile();
  if (!file) return '';
  const uri = URL.createObjectURL(file);
  return fitPicture(uri, maxWidth, maxHeight, quality).finally(() => URL.revokeObjectURL(uri));
}

/** The camera of the browser. If there is none, the driver chooses pictures from files. */
export const camera: PluginFactory = (emit) => {
  let limits: PictureLimits = { maxWidth: 1024, maxHeight: 768, quality: 70 };
  let preview: CameraPreview | undefined;
  /** Whether a picture was requested, and the camera has shown nothing since. */
  let isOverdue = false;

  const stopPreview = () => {
    preview?.close();
    preview = undefined;
  };

  const openPreview = () => {
    const opened = new CameraPreview(() => {
      if (preview !== opened) return;
      stopPreview();
      emit('previewLost');
    });
    return opened;
  };

  const awaitPicture = async (awaited: CameraPreview) => {
    await awaited.waitForPicture();
    isOverdue = false;
  };

  return {
    configure(configuration: PictureLimits) {
      limits = configuration;
    },
    async startPreview(place: PreviewPlace) {
      preview ??= openPreview();
      const started = preview;
      started.moveTo(place);
      try {
        await awaitPicture(started);
      } catch (error) {
        if (preview === started) stopPreview();
        throw error;
      }
    },
    stopPreview,
    showPreview: () => preview?.setVisible(true),
    hidePreview: () => preview?.setVisible(false),
    zoomIn: () => preview?.zoomBy(1),
    zoomOut: () => preview?.zoomBy(-1),
    toggleFlashlight: () => preview?.toggleLight(),
    /**
     * If the camera does not answer, or shows nothing during a phone call, only the first attempt waits for it. After
     * that, the page reports that there is no camera, and the next attempt opens the file chooser. Browsers only allow
     * that right after a touch, so the first attempt cannot open it.
     */
    async takePicture() {
      const seen = preview;
      if (!seen || isOverdue) return { image: await choosePicture(limits) };
      isOverdue = true;
      const waiting = awaitPicture(seen).then(
        () => true,
        () => false,
      );
      if (await waitAtMost(TIMEOUT, waiting, false)) return { image: seen.takePicture(limits) };
      emit('previewLost');
      return { image: '' };
    },
  };
};
