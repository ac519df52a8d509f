import { fitSize } from '../../src/core/pictures';
import { unavailable } from './missing';
import { findTorch } from './torch';

export interface PreviewPlace {
  x: number;
  y: number;
  width: number;
  height: number;
  /** Shows no border, whatever that cuts off. */
  fill: boolean;
}

/** The largest size in pixels, the quality in percent. */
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

/** What the camera sees, over the page. Touches go through to what lies below. */
export class CameraPreview {
  private readonly frame = document.createElement('div');
  private readonly video = document.createElement('video');
  private opening: Promise<MediaStream>;
  private zoom = 1;
  private isLit = false;

  /** @param onLost is called when there is no picture any more, and no way to another one */
  constructor(private readonly onLost: () => void) {
    this.frame.style.cssText = FRAME_STYLE;
    this.video.style.cssText = 'width: 100%; height: 100%';
    this.video.muted = true;
    this.video.playsInline = true;
    this.frame.append(this.video);
    document.body.append(this.frame);
    this.opening = this.open();
  }

  /** Completes when there is a picture; fails without a camera. */
  async waitForPicture(): Promise<void> {
    if (!(await this.opening).active) this.openAnew();
    const [track] = (await this.opening).getVideoTracks();
    // During a call it gives black pictures.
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
    const switchLight = findTorch(track) ?? unavailable();
    await switchLight(!this.isLit);
    this.isLit = !this.isLit;
  }

  /** The picture as a JPEG, as far as the zoom shows it. */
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
   * A browser keeps an element that has shown a stream, with its player, until the stream is taken away. Whoever has waited
   * for this stream takes his picture first.
   */
  private release(stream: MediaStream): void {
    stop(stream);
    setTimeout(() => {
      if (this.video.srcObject === stream) this.video.srcObject = null;
    });
  }

  private async open(): Promise<MediaStream> {
    // Browsers offer the camera to safe addresses only.
    if (!navigator.mediaDevices) unavailable();
    const stream = await navigator.mediaDevices.getUserMedia({
      video: { facingMode: 'environment', width: { ideal: 1920 }, height: { ideal: 1080 } },
    });
    this.video.srcObject = stream;
    try {
      await this.video.play();
    } catch (error) {
      // The driver has left the page, and the camera goes with him.
      this.release(stream);
      throw error;
    }
    // A call or another app takes the camera away. What can be seen then is black.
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
