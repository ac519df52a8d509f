/*
 * Takes photos with the capture code of the app inside a browser page, and compares how they look
 * and which EXIF data they carry. The contents travel as strings between the calls of `evaluate`,
 * and their position in the array ties each photo to its expected look.
 */
import { test as browserTest, expect, pictureFile } from './browserTest';

type CapturePage = typeof import('./photoCapturePage');

const test = browserTest.extend('capture', ({ loadModule }) =>
  loadModule<CapturePage>('test/browser/photoCapturePage.ts'),
);

/**
 * The latitude -33.5 becomes 33 degrees and 0.5 * 60 = 30 minutes south. `makePhoto` writes N, so
 * the S proves that the position of the device was stored.
 */
const HERE = { make: 'Camera', place: "33° 30' S" };

test('a photo that is stamped, rotated, marked or resized keeps its GPS position and is shown correctly', async ({
  capture,
  page,
}) => {
  const contents = await capture.evaluate(async ({ makePhoto, take, rotate, mark, shrink }) => {
    // The sensor was on its side, so a viewer has to rotate the photo.
    const plain = await take(makePhoto(1600, 1200, 6), 'plain');
    const stamped = await take(makePhoto(400, 300, 6), 'stamped');
    const marked = await mark(stamped);
    return [plain, await shrink(plain), stamped, marked, await rotate(marked)];
  });
  const looks = await capture.evaluate(
    ({ inspect }, contents) => Promise.all(contents.map(inspect)),
    contents,
  );
  const upright = 'yellow red green blue';
  expect(looks).toEqual([
    { ...HERE, size: '1200 x 1600', corners: upright, orientation: 6 },
    { ...HERE, size: '576 x 768', corners: upright, orientation: 1 },
    { ...HERE, size: '300 x 400', corners: upright, orientation: 1 },
    { ...HERE, size: '300 x 400', corners: upright, orientation: 1 },
    { ...HERE, size: '400 x 300', corners: 'blue yellow red green', orientation: 1 },
  ]);
  // The mark has its centre at 150, 200 and the radius 40, so 150 - 40 = 110 lies on its left
  // edge. Without the mark, that place would be yellow or blue.
  const colors = await capture.evaluate(
    ({ colorsAt }, photo) => colorsAt(photo, [2, 2], [7, 7], [293, 50], [200, 90], [110, 200]),
    contents[3],
  );
  expect(colors, 'margin, two lines, the photo, a mark').toBe('yellow black black red red');
  await page.setContent(
    contents
      .slice(2)
      .map((src) => `<img src="${src}">`)
      .join(' '),
  );
  await page.screenshot({ path: pictureFile('stamped photos') });
});
