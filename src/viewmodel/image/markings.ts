/*
 * Redraws a picture at its own size with the circles on top. Without markings, or if the picture
 * has no area, the given content comes back unchanged.
 */
import { loadImage, redrawPicture } from '../../core/pictures';
import type { ImageMarking } from '../../model/data/image';

/** Draws a red circle around every place that the back-end has marked. */
export async function drawMarkings(content: string, markings: ImageMarking[]): Promise<string> {
  if (markings.length === 0) return content;
  const picture = await loadImage(content);
  const { width, height } = picture;
  if (width < 1 || height < 1) return content;
  return redrawPicture(content, width, height, (context) => {
    context.drawImage(picture, 0, 0);
    context.strokeStyle = 'red';
    context.lineWidth = 10;
    for (const { X, Y, Radius } of markings) {
      // Without a new path, each stroke would draw the earlier circles again.
      context.beginPath();
      context.arc(X, Y, Radius, 0, 2 * Math.PI);
      context.stroke();
    }
  });
}
