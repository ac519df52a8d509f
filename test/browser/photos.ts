/** Runs in the page: creates photos like those of a camera, and describes how a picture looks. */
import * as piexif from 'piexifjs';

export * from '../../src/core/pictures';

const COLORS: Record<string, [red: number, green: number, blue: number]> = {
  red: [255, 0, 0],
  green: [0, 128, 0],
  blue: [0, 0, 255],
  yellow: [255, 255, 0],
  white: [255, 255, 255],
  black: [0, 0, 0],
};

function createSurface(width: number, height: number): CanvasRenderingContext2D {
  const canvas = Object.assign(document.createElement('canvas'), { width, height });
  return canvas.getContext('2d') as CanvasRenderingContext2D;
}

/**
 * Creates a photo with a red, a green, a blue and a yellow corner, clockwise from the top left corner of the sensor.
 *
 * @param orientation how a viewer has to rotate the photo, as in EXIF data
 */
export function makePhoto(width: number, height: number, orientation?: number): string {
  const surface = createSurface(width, height);
  const corners = [
    ['red', 0, 0],
    ['green', width / 2, 0],
    ['blue', width / 2, height / 2],
    ['yellow', 0, height / 2],
  ] as const;
  for (const [color, x, y] of corners) {
    surface.fillStyle = color;
    surface.fillRect(x, y, width / 2, height / 2);
  }
  const jpeg = surface.canvas.toDataURL('image/jpeg');
  if (!orientation) return jpeg;
  const exif = piexif.dump({
    '0th': { [piexif.ImageIFD.Make]: 'Camera', [piexif.ImageIFD.Orientation]: orientation },
    GPS: { [piexif.GPSIFD.GPSLatitudeRef]: 'N' },
  });
  return piexif.insert(exif, jpeg);
}

export function makeDrawing(): string {
  const surface = createSurface(20, 10);
  surface.fillStyle = 'red';
  surface.fillRect(0, 0, 10, 10);
  return surface.canvas.toDataURL('image/png');
}

/** Draws a picture as a viewer sees it. */
async function show(uri: string) {
  const image = new Image();
  image.src = uri;
  await image.decode();
  const { width, height } = image;
  const surface = createSurface(width, height);
  surface.drawImage(image, 0, 0);
  const colorAt = (x: number, y: number): string => {
    const pixel = surface.getImageData(x, y, 1, 1).data;
    const distance = ([, rgb]: [string, number[]]) =>
      rgb.reduce((sum, value, index) => sum + Math.abs(value - pixel[index]), 0);
    return Object.entries(COLORS).sort((a, b) => distance(a) - distance(b))[0][0];
  };
  return { width, height, colorAt };
}

export async function colorsAt(uri: string, ...places: [x: number, y: number][]): Promise<string> {
  const { colorAt } = await show(uri);
  return places.map(([x, y]) => colorAt(x, y)).join(' ');
}

/** Returns how a picture looks, with some of its EXIF data. */
export async function describe(uri: string) {
  const { width, height, colorAt } = await show(uri);
  const [left, right, top, bottom] = [0.25 * width, 0.75 * width, 0.25 * height, 0.75 * height];
  const exif = uri.startsWith('data:image/jpeg') ? piexif.load(uri) : {};
  return {
    size: `${width} x ${height}`,
    corners: [colorAt(left, top), colorAt(right, top), colorAt(right, bottom), colorAt(left, bottom)].join(
      ' ',
    ),
    make: exif['0th']?.[piexif.ImageIFD.Make],
    orientation: exif['0th']?.[piexif.ImageIFD.Orientation],
    latitude: exif.GPS?.[piexif.GPSIFD.GPSLatitudeRef],
  };
}
