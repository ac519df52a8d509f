import { fitSize } from '../../src/core/pictures';
import { findTorch } from './torch';
import { throwUnavailable } from './unsupported';

export interface PreviewPlace {
  x: number;
  y: number;
  width: number;
  height: number;
  /** Whether the picture fills the whole place, even if its edges are cut off. */
  fill: boolean;
}

/** The largest size of a picture in pixels, and its quality in percent. */
export interface PictureLimits {
  maxWidth: number;
  maxHeight: number;
  quality: number;
}

const FRAME_STYLE = 'position: fixed; z-index: 1000; overflow: hidden; pointer-events: none';
const ZOOM_STEP = 1.5;
const MAX_ZOOM = ZOOM_STEP ** 4;

function stop(stream: MediaStream): void {
  for (const track of stream.getTracks()) track.stop();
}

/** Shows the picture of the camera over the page. Touches reach the elements below it. */
export class CameraPreview {
  private readonly frame = document.createElement('div');
  private readonly video = document.createElement('video');
  private opening: Promise<MediaStream>;
  private zoom = 1;
  private isLit = false;

  /** @param onLost is called if the camera was taken away and cannot be opened again */
  constructor(private readonly onLost: () => void) {
    this.frame.style.cssText = FRAME_STYLE;
    this.video.style.cssText = 'width: 100%; height: 100%';
    this.video.muted = true;
    this.video.playsInline = true;
    this.frame.append(this.video);
    document.body.append(this.frame);
    this.opening = this.open();
  }

  /** Resolves when there is a picture. Rejects if there is no camera. */
  async waitForPicture(): Promise<void> {
    if (!(await this.opening).active) this.openAnew();
    const [track] = (await this.opening).getVideoTracks();
    // During a phone call, the camera only delivers black pictures.
    if (track.muted)
      await new Promise((resolve) => track.addEventListener('unmute', resolve, { once: true }));
  }

  moveTo({ x, y, width, height, fill }: PreviewPlace): void {
    Object.assign(this.frame.style, {
      left: `${x}px`,
      top: `${y}px`,
      width: `${width}px`,
      height: `${height}px`,
    });
    this.video.style.objectFit = fill ? 'cover' : 'contain';
  }

  setVisible(isVisible: boolean): void {
    this.frame.style.visibility = isVisible ? '' : 'hidden';
  }

  zoomBy(steps: 1 | -1): void {
    this.zoom = Math.min(MAX_ZOOM, Math.max(1, this.zoom * ZOOM_STEP ** steps));
    this.video.style.transform = `scale(${this.zoom})`;
  }

  async toggleLight(): Promise<void> {
    const [track] = (await this.opening).getVideoTracks();
    const switchLight = findTorch(track) ?? throwUnavailable();
    await switchLight(!this.isLit);
    this.isLit = !this.isLit;
  }

  /** Returns the visible part of the picture as a JPEG. */
  takePicture({ maxWidth, maxHeight, quality }: PictureLimits): string {
    const { videoWidth, videoHeight } = this.video;
    const [seenWidth, seenHeight] = [videoWidth / this.zoom, videoHeight / this.zoom];
    const [width, height] = fitSize(seenWidth, seenHeight, maxWidth, maxHeight);
    const canvas = Object.assign(document.createElement('canvas'), { width, height });
    const [left, top] = [(videoWidth - seenWidth) / 2, (videoHeight - seenHeight) / 2];
    canvas.getContext('2d')!.drawImage(this.video, left, top, seenWidth, seenHeight, 0, 0, width, height);
    return canvas.toDataURL('image/jpeg', quality / 100);
  }

  close(): void {
    this.frame.remove();
    this.opening.then(
      (stream) => this.release(stream),
      () => undefined,
    );
  }

  /**
   * Stops the camera and removes its stream from the video element. Otherwise browsers would keep the element and its
   * player in memory. The stream is removed a little later, so that a caller who has waited for the stream can still
   * take a picture.
   */
  private release(stream: MediaStream): void {
    stop(stream);
    setTimeout(() => {
      if (this.video.srcObject === stream) this.video.srcObject = null;
    });
  }

  private async open(): Promise<MediaStream> {
    // Browsers only offer the camera to pages with a secure address (https).
    if (!navigator.mediaDevices) throwUnavailable();
    const stream = await navigator.mediaDevices.getUserMedia({
      video: { facingMode: 'environment', width: { ideal: 1920 }, height: { ideal: 1080 } },
    });
    this.video.srcObject = stream;
    try {
      await this.video.play();
    } catch (error) {
      // The driver has left the page, so the camera is not needed any more.
      this.release(stream);
      throw error;
    }
    // A phone call or another app can take the camera away. The picture would then stay black.
    stream.getVideoTracks()[0].onended = () => this.openAnew();
    return stream;
  }

  private openAnew(): void {
    if (!this.frame.isConnected) return;
    this.isLit = false;
    this.opening = this.open();
    this.opening.catch(this.onLost);
  }
}
