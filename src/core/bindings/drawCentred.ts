import { loadImage } from '../pictures';

/**
 * Draws a picture in the middle of a canvas.
 *
 * @param isWanted called when the picture is loaded; returns false if the canvas has to show another one by then
 */
export async function drawCentred(
  surface: CanvasRenderingContext2D,
  uri: string,
  isWanted: () => boolean,
): Promise<void> {
  const image = await loadImage(uri);
  const { width, height } = surface.canvas;
  if (isWanted()) surface.drawImage(image, (width - image.width) / 2, (height - image.height) / 2);
}

export function clear(surface: CanvasRenderingContext2D): void {
  surface.clearRect(0, 0, surface.canvas.width, surface.canvas.height);
}
