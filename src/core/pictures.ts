import { insertExif, readExifForRedrawn } from './exif';

/** Loads a picture from its address or data URI. */
export async function loadImage(uri: string): Promise<HTMLImageElement> {
  await new Promise((resolve) => setTimeout(resolve));
  const image = new Image();
  if (!('decode' in image)) return loadOnPage(image, uri);
  image.src = uri;
  await image.decode();
  return image;
}

/**
 * Loads a picture in an element on the page, because older web views do not always load pictures outside of the page.
 */
function loadOnPage(image: HTMLImageElement, uri: string): Promise<HTMLImageElement> {
  return new Promise((resolve, reject) => {
    const fail = (message: string) => () => {
      image.remove();
      reject(new Error(message));
    };
    image.onload = () => {
      image.remove();
      image.removeAttribute('style');
      resolve(image);
    };
    image.onerror = fail('Failed to load image');
    image.onabort = fail('Image loading aborted');
    image.style.cssText = 'position: fixed; left: 1px; top: 1px; width: 1px; height: 1px';
    document.body.appendChild(image);
    image.src = uri;
  });
}

async function loadPicture(uri: string): Promise<HTMLImageElement> {
  const image = await loadImage(uri);
  if (image.width < 1 || image.height < 1) throw new Error('Image has zero width and height');
  return image;
}

/** @param quality in percent; if it is missing, the browser chooses it */
function encode(canvas: HTMLCanvasElement, quality?: number): Promise<Blob> {
  return new Promise((resolve, reject) => {
    canvas.toBlob(
      (jpeg) => (jpeg ? resolve(jpeg) : reject(new Error('Failed to encode image'))),
      'image/jpeg',
      quality && quality / 100,
    );
  });
}

function toDataUri(blob: Blob): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve(reader.result as string);
    reader.onerror = () => reject(reader.error);
    reader.readAsDataURL(blob);
  });
}

type Draw = (context: CanvasRenderingContext2D) => void;

function drawJpeg(width: number, height: number, draw: Draw, quality?: number): Promise<Blob> {
  const canvas = document.createElement('canvas');
  canvas.width = width;
  canvas.height = height;
  const context = canvas.getContext('2d');
  if (!context) throw new Error('Failed to draw image');
  // JPEG has no transparency. Without a background, transparent parts would turn black.
  context.fillStyle = 'white';
  context.fillRect(0, 0, width, height);
  draw(context);
  return encode(canvas, quality);
}

/**
 * Draws a changed photo as a new JPEG. Every change of a photo has to use this function, because it copies the EXIF
 * data of `source`, including the position.
 */
export async function redrawPicture(
  source: string,
  width: number,
  height: number,
  draw: Draw,
  quality?: number,
): Promise<string> {
  const jpeg = await drawJpeg(width, height, draw, quality);
  const exif = await readExifForRedrawn(source);
  return toDataUri(exif ? insertExif(jpeg, exif) : jpeg);
}

/** Converts any picture to JPEG. */
export async function convertPicture(uri: string): Promise<string> {
  if (/^data:image\/jpe?g/.test(uri)) return uri;
  const image = await loadPicture(uri);
  return toDataUri(await drawJpeg(image.width, image.height, (context) => context.drawImage(image, 0, 0)));
}

/** Stretches a picture to exactly this size. */
export async function resizePicture(uri: string, width: number, height: number): Promise<string> {
  const image = await loadPicture(uri);
  return redrawPicture(uri, width, height, (context) => context.drawImage(image, 0, 0, width, height));
}

/**
 * Returns the size of a picture that is scaled down to fit a box. For a landscape picture, an upright box is rotated. A
 * picture that fits keeps its size.
 */
export function fitSize(
  width: number,
  height: number,
  maxWidth?: number,
  maxHeight?: number,
): [width: number, height: number] {
  if (!maxWidth || !maxHeight) return [width, height];
  const turned = width > height && maxHeight > maxWidth;
  const ratio = Math.max(
    1,
    width / (turned ? maxHeight : maxWidth),
    height / (turned ? maxWidth : maxHeight),
  );
  // Without the small addition, a side that fills the box could lose a pixel by rounding.
  const scale = (side: number): number => Math.max(1, Math.floor(side / ratio + 1e-6));
  return [scale(width), scale(height)];
}

/** Scales a picture down until it fits the box. */
export async function fitPicture(
  uri: string,
  maxWidth?: number,
  maxHeight?: number,
  quality?: number,
): Promise<string> {
  const image = await loadPicture(uri);
  const [width, height] = fitSize(image.width, image.height, maxWidth, maxHeight);
  const draw: Draw = (context) => context.drawImage(image, 0, 0, width, height);
  return redrawPicture(uri, width, height, draw, quality);
}

/** Rotates a picture clockwise by a multiple of 90 degrees, then mirrors it left to right if `mirror` is set. */
export async function rotatePicture(uri: string, degrees = 0, mirror = false): Promise<string> {
  if (!(Math.abs(degrees) <= 360 && degrees % 90 === 0))
    throw new Error(`Invalid degrees argument: ${degrees}`);
  const image = await loadPicture(uri);
  const lying = degrees % 180 !== 0;
  const width = lying ? image.height : image.width;
  const height = lying ? image.width : image.height;
  return redrawPicture(uri, width, height, (context) => {
    context.translate(width / 2, height / 2);
    if (mirror) context.scale(-1, 1);
    context.rotate((degrees * Math.PI) / 180);
    context.drawImage(image, -image.width / 2, -image.height / 2);
  });
}
