/*
 * Runs the picture functions of the app in a real browser, since decoding, EXIF rotation and JPEG
 * encoding are done there. Each test loads the module into the page, creates its pictures with
 * `makePhoto` or `makeDrawing`, and brings back only descriptions that can be compared.
 */
import { expect, test } from './browserTest';

const PHOTOS = 'test/browser/photos.ts';
type Photos = typeof import('./photos');

/**
 * Orientation 1 means that the pixels are already upright. A processed photo must have it, or a
 * viewer would rotate the photo twice.
 */
const KEPT = { make: 'Camera', orientation: 1, latitude: 'N' };

test('an upright photo stays upright when it is resized, and can be rotated', async ({ loadModule }) => {
  const photos = await loadModule<Photos>(PHOTOS);
  // The sensor was on its side, so its left edge is the top of the picture.
  const looks = await photos.evaluate(async (photos) => {
    const photo = photos.makePhoto(400, 300, 6);
    const results = [
      photo,
      await photos.fitPicture(photo, 120, 160),
      await photos.resizePicture(photo, 50, 50),
      await photos.rotatePicture(photo, 90),
      await photos.rotatePicture(photo, -90),
      await photos.rotatePicture(photo, 90, true),
    ];
    return Promise.all(results.map(photos.describe));
  });
  // The first entry is the untouched photo, so it overrides the orientation with 6. A turn by 90
  // degrees moves each corner one place clockwise: yellow goes from the top left to the top right.
  // The last entry is the same turn, mirrored from left to right.
  expect(looks).toEqual([
    { ...KEPT, size: '300 x 400', corners: 'yellow red green blue', orientation: 6 },
    { ...KEPT, size: '120 x 160', corners: 'yellow red green blue' },
    { ...KEPT, size: '50 x 50', corners: 'yellow red green blue' },
    { ...KEPT, size: '400 x 300', corners: 'blue yellow red green' },
    { ...KEPT, size: '400 x 300', corners: 'red green blue yellow' },
    { ...KEPT, size: '400 x 300', corners: 'yellow blue green red' },
  ]);
});

test('the size limit is rotated with the picture, and no picture is enlarged', async ({ loadModule }) => {
  const photos = await loadModule<Photos>(PHOTOS);
  const sizes = await photos.evaluate(async (photos) => {
    // Width and height of the photo, then the limits. The box 120 x 160 is turned for a landscape
    // photo, which gives 160 x 120. 1400 x 1000 shrinks to 1280 x 914, as 1000 * 1280 / 1400 is
    // about 914.3. For 2000 x 2 the height would be 0.1, but a picture needs at least one pixel.
    const cases: [number, number, number?, number?][] = [
      [400, 300, 120, 160],
      [100, 50, 120, 160],
      [300, 400, 120, 160],
      [400, 300, 120],
      [1400, 1000, 1280, 1280],
      [2000, 2, 100, 100],
    ];
    const fitted = cases.map(async ([width, height, ...box]) =>
      photos.describe(await photos.fitPicture(photos.makePhoto(width, height), ...box)),
    );
    return (await Promise.all(fitted)).map(({ size }) => size);
  });
  expect(sizes).toEqual(['160 x 120', '100 x 50', '120 x 160', '400 x 300', '1280 x 914', '100 x 1']);
});

test('a drawing becomes a JPEG with a white background, and a JPEG stays as it is', async ({
  loadModule,
}) => {
  const photos = await loadModule<Photos>(PHOTOS);
  const [drawing, same] = await photos.evaluate(async (photos) => {
    const photo = photos.makePhoto(10, 10, 6);
    return [
      await photos.describe(await photos.convertPicture(photos.makeDrawing())),
      (await photos.convertPicture(photo)) === photo,
    ] as const;
  });
  // The right half of the drawing is transparent. JPEG knows no transparency, so that half has to
  // be filled with white.
  expect(drawing).toMatchObject({ size: '20 x 10', corners: 'red white white red' });
  expect(same).toBe(true);
});

test('an unsupported angle and an unreadable picture are rejected', async ({ loadModule }) => {
  const photos = await loadModule<Photos>(PHOTOS);
  // Each rejection is turned into a text. Otherwise the first one would end `Promise.all`, and the
  // other messages would be lost.
  const messages = await photos.evaluate((photos) =>
    Promise.all(
      [
        photos.rotatePicture(photos.makePhoto(10, 10), 45),
        photos.rotatePicture(photos.makePhoto(10, 10), 450),
        photos.loadImage('data:image/jpeg;base64,AAAA'),
      ].map((result) => result.then(() => 'no error', String)),
    ),
  );
  expect(messages).toEqual([
    'Error: Invalid degrees argument: 45',
    'Error: Invalid degrees argument: 450',
    expect.stringContaining('EncodingError'),
  ]);
});

test('pictures can be loaded in a web view without `decode`', async ({ loadModule }) => {
  const photos = await loadModule<Photos>(PHOTOS);
  const result = await photos.evaluate(async (photos) => {
    const { decode } = HTMLImageElement.prototype;
    // Hides the method from the app code, which then has to take its other way of loading. The
    // original is put back afterwards.
    Reflect.deleteProperty(HTMLImageElement.prototype, 'decode');
    const { width, height, isConnected } = await photos.loadImage(photos.makePhoto(40, 30, 6));
    const error = await photos.loadImage('data:image/jpeg;base64,AAAA').then(() => 'no error', String);
    HTMLImageElement.prototype.decode = decode;
    return { width, height, isConnected, error, left: document.images.length };
  });
  // Width and height are swapped because the browser applies orientation 6. The last value shows
  // that no image element stays in the document, neither after the success nor after the failure.
  expect(result).toEqual({
    width: 30,
    height: 40,
    isConnected: false,
    error: 'Error: Failed to load image',
    left: 0,
  });
});
