import type { Scan } from '../plugins';
import { findTorch } from './torch';

export interface CodeReaderOptions {
  /** Whether to show a button for the light, if the camera has one. */
  torchButton?: boolean;
  torchEnabled?: boolean;
}

interface BarcodeDetector {
  detect(source: HTMLVideoElement): Promise<{ format: string; rawValue: string }[]>;
}

interface BarcodeDetectorClass {
  new (): BarcodeDetector;
  getSupportedFormats(): Promise<string[]>;
}

/** Milliseconds between two attempts to read a code. */
const PAUSE = 100;

const STYLES = `
  .code-reader { box-sizing: border-box; width: 100%; max-width: 40rem; max-height: 100%; margin: 0 auto auto; padding: 1rem; border: 0; }
  .code-reader::backdrop { background: rgb(0 0 0 / 80%); }
  .code-reader video { width: 100%; max-height: 65vh; margin-bottom: 1rem; object-fit: cover; background: #000; }
  .code-reader form { display: flex; gap: 0.5rem; }
  .code-reader input, .code-reader button { box-sizing: border-box; min-width: 4rem; height: 4rem; font-size: 1.5rem; }
  .code-reader input { flex: 1; padding: 0 1rem; }
`;

const MARKUP = `
  <style>${STYLES}</style>
  <video muted playsinline hidden></video>
  <form method="dialog">
    <input aria-label="Code" placeholder="Code" autocomplete="off" autocapitalize="off" spellcheck="false">
    <button value="typed" aria-label="OK">✓</button>
    <button value="" type="button" name="torch" aria-label="Light" hidden>☀</button>
    <button value="" name="close" aria-label="Close">✕</button>
  </form>
`;

async function createDetector(): Promise<BarcodeDetector | undefined> {
  const { BarcodeDetector } = window as { BarcodeDetector?: BarcodeDetectorClass };
  const formats = await BarcodeDetector?.getSupportedFormats().catch(() => []);
  return BarcodeDetector && formats?.length ? new BarcodeDetector() : undefined;
}

const openCamera = (): Promise<MediaStream | undefined> =>
  Promise.resolve(navigator.mediaDevices?.getUserMedia({ video: { facingMode: 'environment' } })).catch(
    () => undefined,
  );

function offerLight(button: HTMLButtonElement, track: MediaStreamTrack, options: CodeReaderOptions): void {
  const switchTorch = findTorch(track);
  if (!switchTorch) return;
  let isOn = !!options.torchEnabled;
  const toggle = () => {
    isOn = !isOn;
    switchTorch(isOn).catch(() => undefined);
  };
  button.addEventListener('click', toggle);
  button.hidden = !options.torchButton;
  if (isOn) switchTorch(true).catch(() => undefined);
}

async function findCode(detector: BarcodeDetector, video: HTMLVideoElement): Promise<Scan | undefined> {
  while (video.isConnected) {
    // `detect` rejects while there is no picture yet.
    const [code] = await detector.detect(video).catch(() => []);
    if (code) return { type: code.format, data: code.rawValue };
    await new Promise((resolve) => setTimeout(resolve, PAUSE));
  }
  return undefined;
}

/**
 * Shows the camera until it reads a code. Rejects if the user closes the dialog before. The code can also be typed,
 * because some browsers cannot read codes, and some codes are unreadable.
 */
export async function openCodeReader(options: CodeReaderOptions): Promise<Scan> {
  const detector = await createDetector();
  const stream = detector && (await openCamera());

  const dialog = document.createElement('dialog');
  dialog.className = 'code-reader';
  dialog.innerHTML = MARKUP;
  const find = <E extends Element>(selector: string) => dialog.querySelector(selector) as E;
  const input = find<HTMLInputElement>('input');
  const closing = new Promise((resolve) => dialog.addEventListener('close', resolve));
  // If the camera is shown, the input does not get the focus: the keyboard of a phone would cover the picture.
  find<HTMLElement>(stream ? '[name=close]' : 'input').autofocus = true;
  document.body.append(dialog);
  dialog.showModal();
  let scan: Scan | undefined;
  if (detector && stream) {
    const video = find<HTMLVideoElement>('video');
    video.hidden = false;
    video.srcObject = stream;
    video.play().catch(() => undefined);
    offerLight(find('[name=torch]'), stream.getVideoTracks()[0], options);
    findCode(detector, video).then((found) => {
      if (!dialog.open) return;
      scan = found;
      dialog.close();
    });
  }

  await closing;
  for (const track of stream?.getTracks() ?? []) track.stop();
  dialog.remove();
  const data = input.value.trim();
  if (dialog.returnValue === 'typed' && data) scan = { type: 'typed', data };
  if (!scan) throw new Error('No code was read');
  return scan;
}
