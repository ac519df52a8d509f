/*
 * Tests the camera service and, in the last two tests, the camera of the platform itself. Most
 * tests load a module into the page and drive it through evaluate: start shows an element and
 * binds the service to it, and takeCalls hands over the recorded calls of the plugin and empties
 * the list. The last two open the app and replace getUserMedia before its scripts run. There, the
 * title of the page carries the results back to the test.
 */
import { test as browserTest, expect, pictureFile, stopClock } from './browserTest';

type CameraPage = typeof import('./cameraPage');

const test = browserTest.extend('camera', ({ loadModule }) =>
  loadModule<CameraPage>('test/browser/cameraPage.ts'),
);

/** Milliseconds in which the camera service checks the element several times. */
const SOME_TIME = 350;

test('the preview follows its element, and the plugin is only called when that has moved', async ({
  camera,
  page,
}) => {
  // The clock has to stop before start, so that the timers of the service only run within runFor.
  await stopClock(page);
  await camera.evaluate(({ start }) => start());
  /** Changes the page. Returns the state of the preview and the calls of the plugin. */
  const change = async (run: () => void) => {
    await page.evaluate(run);
    await page.clock.runFor(SOME_TIME);
    // The first entry is the state, the others are operations. Because takeCalls empties the list,
    // each step sees only its own calls.
    return camera.evaluate(({ describePreview, takeCalls }) => [
      describePreview(),
      ...takeCalls().map(({ operation }) => operation),
    ]);
  };
  expect(await change(() => undefined)).toEqual(['over the element']);
  // Scrolling moves the element on the screen without changing its size. The plugin learns the new
  // place through another startPreview.
  expect(await change(() => scrollTo(0, 60))).toEqual(['over the element', 'startPreview']);
  await page.screenshot({ path: pictureFile('camera preview') });
  expect(
    await change(() => {
      document.getElementById('page')!.style.display = 'none';
    }),
  ).toEqual(['hidden', 'hidePreview']);
  expect(
    await change(() => {
      // The element comes back at another place than before, so showPreview alone would leave the
      // preview beside it.
      document.getElementById('head')!.style.height = '50px';
      document.getElementById('page')!.style.display = '';
    }),
  ).toEqual(['over the element', 'showPreview', 'startPreview']);
  expect(await change(() => document.getElementById('view')!.remove())).toEqual(['none', 'stopPreview']);
});

test('the video player is released when the camera is closed', async ({ camera, page }) => {
  await camera.evaluate(({ start }) => start());
  const video = await page.waitForSelector('video');
  // The width of a video is 0 until its data has arrived. Waiting for more makes sure that a
  // running player is released.
  await expect
    .poll(() => video.evaluate(({ videoWidth }: HTMLVideoElement) => videoWidth))
    .toBeGreaterThan(0);
  await camera.evaluate(({ unbind }) => unbind());
  // The handle still reaches the video if it is no longer in the document, where a new search
  // would find nothing.
  await expect.poll(() => video.evaluate(({ srcObject }: HTMLVideoElement) => srcObject)).toBeNull();
});

test('a requested picture is taken even if the preview is closed meanwhile', async ({ camera }) => {
  const width = await camera.evaluate(async ({ start, takePicture, unbind }) => {
    start();
    const taking = takePicture();
    // Gives the request one turn of the event loop to get under way. The picture is awaited only
    // after unbind, so the preview closes while the request is open.
    await new Promise((resolve) => setTimeout(resolve));
    unbind();
    const picture = Object.assign(new Image(), { src: await taking });
    // Rejects if the data is not an image, so the test also fails for an unusable answer.
    await picture.decode();
    return picture.width;
  });
  expect(width).toBeGreaterThan(1);
});

test('the camera gets its configuration from settings and screen, and gets it again if that has failed', async ({
  camera,
}) => {
  const takeConfigurations = () =>
    camera.evaluate(async ({ takeCalls }) => {
      // Lets work that the service has put off to the end of the current turn reach the plugin
      // before the calls are read.
      await new Promise((resolve) => setTimeout(resolve));
      return takeCalls().flatMap(({ operation, args }) => (operation === 'configure' ? args : []));
    });
  await camera.evaluate(({ start, failOnce, bind }) => {
    start();
    // Must come after start, so that the failure hits the configuration that bind causes.
    failOnce();
    document.getElementById('head')!.style.height = '50px';
    bind({ config: { maxWidth: 800, maxHeight: 0, flir: true } });
  });
  // The limit of 0 for the height is not passed on: 768 takes its place. The option flir turns on
  // useFLIR, while useDocScanner stays off because the options do not ask for it.
  const configuration = {
    api: 'auto',
    flashMode: 'auto',
    maxWidth: 800,
    maxHeight: 768,
    quality: 70,
    docScannerType: 'mox',
    docScannerAutoSnapping: true,
    docScannerTranslations: {},
    flirTargetX: 0.5,
    flirTargetY: 0.75,
    flirTargetSize: 0.35,
    useDocScanner: false,
    useFLIR: true,
  };
  expect(await takeConfigurations()).toEqual([configuration]);
  // Empty settings change nothing, yet the same configuration is sent again, because the previous
  // call threw an error. The next empty change follows a successful call and therefore sends
  // nothing.
  await camera.evaluate(({ changeSettings }) => changeSettings({}));
  expect(await takeConfigurations()).toEqual([configuration]);
  await camera.evaluate(({ changeSettings }) => changeSettings({}));
  expect(await takeConfigurations()).toEqual([]);
  await camera.evaluate(({ changeSettings }) => changeSettings({ quality: 50 }));
  expect(await takeConfigurations()).toEqual([{ ...configuration, quality: 50 }]);
  // Whole groups of settings can be null. The content does not matter here, only that a
  // configuration still gets through.
  await camera.evaluate(({ changeSettings }) => changeSettings({ docScanner: null, flir: null }));
  expect(await takeConfigurations()).toHaveLength(1);
});

test('a picture has the configured size and quality', async ({ camera }) => {
  const pictures = await camera.evaluate(
    async ({ start, takePicture, changeSettings, zoomIn, pressTrigger }) => {
      const measure = async () => {
        const uri = await takePicture();
        const image = new Image();
        image.src = uri;
        await image.decode();
        // The first 23 characters are exactly the prefix "data:image/jpeg;base64,", which gives
        // the format of the picture.
        return { type: uri.slice(0, 23), size: [image.width, image.height], length: uri.length };
      };
      let pressed = 0;
      // The handler only counts. So pressTrigger shows that the event of the plugin arrives,
      // without taking a picture.
      start({ config: { maxWidth: 640, maxHeight: 640 }, events: { takePicture: () => pressed++ } });
      pressTrigger();
      const first = await measure();
      zoomIn();
      const zoomed = await measure();
      // Nothing waits after this change, so the new quality has to apply to the very next picture.
      changeSettings({ quality: 100 });
      const fine = await measure();
      changeSettings({ quality: 10 });
      const coarse = await measure();
      return { pressed, first, zoomed, ratio: fine.length / coarse.length };
    },
  );
  expect(pictures.pressed).toBe(1);
  // The limit is a square, but the picture keeps its shape: at 16:9, a width of 640 gives a height
  // of 360.
  expect(pictures.first).toMatchObject({ type: 'data:image/jpeg;base64,', size: [640, 360] });
  expect(pictures.zoomed.size).toEqual([640, 360]);
  expect(pictures.ratio).toBeGreaterThan(1.5);
});

test('the camera is switched off if the driver leaves before the first picture', async ({ camera }) => {
  await camera.evaluate(({ start, unbind, countStreams }) => {
    start();
    return new Promise<void>((resolve) => {
      // Closes the preview at the moment when there is a stream, but no picture yet.
      const check = () => {
        // Looks again in the page itself, because a round trip to the test could miss the short
        // time between stream and picture.
        if (countStreams()[0] === 0) return void setTimeout(check);
        unbind();
        resolve();
      };
      check();
    });
  });
  // One stream was opened, and none is active any more.
  await expect.poll(() => camera.evaluate(({ countStreams }) => countStreams())).toEqual([1, 0]);
});

test('a camera that was taken away is opened again, at the latest when the driver returns to its page', async ({
  camera,
}) => {
  const readShown = () => camera.evaluate(({ shown }) => shown);
  await camera.evaluate(({ start, shown }) => {
    start({ events: { preview: (isShown) => shown.push(isShown) } });
  });
  await expect.poll(readShown).toEqual([true]);
  const colors = await camera.evaluate(async ({ takeCameraAway, takePicture, countColors }) => {
    // The picture is requested right after the stream has ended, so the service has to open the
    // camera again for it.
    takeCameraAway();
    return countColors(await takePicture());
  });
  expect(colors, 'a black picture has one colour').toBeGreaterThan(1);
  // Two streams were opened. The first has ended, the second is active.
  expect(await camera.evaluate(({ countStreams }) => countStreams())).toEqual([2, 1]);

  await camera.evaluate(({ breakCamera, takeCameraAway }) => {
    // Has to come first: the end of the stream can make the service open the camera at once, and
    // that attempt must fail.
    breakCamera();
    takeCameraAway();
  });
  await expect.poll(readShown).toEqual([true, false]);

  await camera.evaluate(({ repairCamera, bind, shown }) => {
    // This only resets a flag. The following bind stands for the return to the page and gives the
    // service a reason to try again.
    repairCamera();
    bind({ events: { preview: (isShown) => shown.push(isShown) } });
  });
  await expect.poll(readShown).toEqual([true, false, true]);
});

test('without a camera, the driver can choose a picture from files, or none', async ({ openApp, page }) => {
  let files: { name: string; mimeType: string; buffer: Buffer }[] = [];
  // Reads the variable when a chooser opens, so a later assignment changes the next answer. An
  // empty list means no choice.
  page.on('filechooser', (chooser) => chooser.setFiles(files));
  await page.addInitScript(() => {
    navigator.mediaDevices.getUserMedia = () =>
      Promise.reject(new DOMException('No camera', 'NotFoundError'));
  });
  await openApp();
  const started = await page.evaluate(async () => {
    const { camera } = window.mox.platform;
    await camera!.stopPreview();
    await camera!.configure({ maxWidth: 64, maxHeight: 64, quality: 70 });
    const takePicture = async () => {
      const { image } = await camera!.takePicture();
      const picture = Object.assign(new Image(), { src: image });
      document.title = image && (await picture.decode().then(() => `${picture.width} x ${picture.height}`));
    };
    // Browsers open a file chooser only after a real action of the user. So the picture is
    // requested in a listener, and the test clicks, instead of calling the function through
    // evaluate.
    window.addEventListener('click', takePicture, true);
    const place = { x: 0, y: 0, width: 100, height: 100, fill: false };
    // Turns a failure into its text, so that evaluate returns it instead of throwing.
    return camera!.startPreview(place).then(() => 'shown', String);
  });
  expect(started).toContain('No camera');
  expect(await page.locator('video').count()).toBe(0);

  files = [{ name: 'picture.png', mimeType: 'image/png', buffer: await page.screenshot() }];
  await page.mouse.click(5, 5);
  // The screenshot has 400 x 720 pixels. Reduced to a height of 64, its width is about 35.6, so
  // the pattern leaves the rounding open.
  await expect.poll(() => page.title()).toMatch(/^\d+ x 64$/);
  files = [];
  await page.mouse.click(5, 5);
  await expect.poll(() => page.title()).toBe('');
});

test('while the camera does not answer, the driver can choose a picture from files, or none', async ({
  openApp,
  page,
}) => {
  await page.clock.install();
  // Without this listener, the file chooser might open before the browser reports such events to the test.
  page.on('filechooser', () => undefined);
  await page.addInitScript(() => {
    const { mediaDevices } = navigator;
    const getUserMedia = mediaDevices.getUserMedia.bind(mediaDevices);
    const answering = new Promise((resolve) => addEventListener('answer', resolve));
    // Holds back each request for the camera until the test dispatches the event "answer", then
    // passes it on to the browser.
    mediaDevices.getUserMedia = (constraints) => answering.then(() => getUserMedia(constraints));
  });
  await openApp();
  await page.evaluate(() => {
    const { camera } = window.mox.platform;
    // Not awaited, because the promise stays open until the camera answers, and evaluate would
    // wait with it.
    camera!.startPreview({ x: 0, y: 0, width: 100, height: 100, fill: false }).then(() => {
      document.title = 'shown';
    });
    const takePicture = async () => {
      // Replaces the result of the previous attempt, which could otherwise satisfy the next check
      // too early.
      document.title = 'waiting';
      document.title = (await camera!.takePicture()).image.slice(0, 15) || 'none';
    };
    window.addEventListener('keydown', takePicture, true);
  });
  const seesTitle = (title: string) => expect.poll(() => page.title()).toBe(title);
  /** Lets more time pass than the app waits. */
  const wait = () => page.clock.fastForward(5000);
  const touch = () => page.keyboard.press('Enter');
  // Starts waiting for the event before the key is pressed, so that a chooser that opens at once
  // is not missed.
  const touchForFiles = () => Promise.all([page.waitForEvent('filechooser'), touch()]);

  await touch();
  await wait();
  await seesTitle('none');
  const [chooser] = await touchForFiles();
  await chooser.setFiles([{ name: 'a.png', mimeType: 'image/png', buffer: await page.screenshot() }]);
  await seesTitle('data:image/jpeg');

  // This time, the driver closes the file chooser without a choice, and the browser does not report that.
  await touchForFiles();
  await wait();
  // Only keydown requests a picture here, so this click acts on the open request and does not
  // start another.
  await page.mouse.click(5, 5);
  await wait();
  await seesTitle('none');

  await page.evaluate(() => dispatchEvent(new Event('answer')));
  await seesTitle('shown');
  // Nobody fills a file chooser now, so this picture has to come from the camera.
  await touch();
  await seesTitle('data:image/jpeg');
});
