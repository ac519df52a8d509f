// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import { camera } from './camera';

// Passes the address through, so the result shows which file was chosen.
vi.mock('../../src/core/pictures', () => ({ fitPicture: async (uri: string) => uri }));

test('a photo is not lost, however long it takes and even if the page is touched before the camera opens', async () => {
  vi.useFakeTimers();
  URL.createObjectURL = ({ name }: File) => name;
  URL.revokeObjectURL = () => undefined;
  let chooser = document.createElement('input');
  // The file input is private to the camera module, so the test gets hold of it when it is
  // clicked.
  vi.spyOn(HTMLInputElement.prototype, 'click').mockImplementation(function (this: HTMLInputElement) {
    chooser = this;
  });
  const hasFocus = vi.spyOn(document, 'hasFocus').mockReturnValue(true);
  const touch = () => window.dispatchEvent(new Event('pointerdown'));
  const { takePicture } = camera(() => undefined) as { takePicture(): Promise<{ image: string }> };

  const taking = takePicture();
  // The page listens for touches only after 3000 ms, so this touch counts and starts another wait
  // of 3000 ms.
  await vi.advanceTimersByTimeAsync(4000);
  touch();
  // When that wait ends, the page has no focus, so it listens for another touch instead of giving
  // up the photo.
  hasFocus.mockReturnValue(false);
  await vi.advanceTimersByTimeAsync(600_000);
  Object.defineProperty(chooser, 'files', { value: [new File([], 'photo.jpg')] });
  chooser.dispatchEvent(new Event('change'));
  expect(await taking).toEqual({ image: 'photo.jpg' });
  vi.useRealTimers();
});
