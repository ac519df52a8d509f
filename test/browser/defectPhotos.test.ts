/*
 * Follows photos of defects from the camera page to the data that the back-end receives, with a
 * working camera, without one and with one that is interrupted. Each test marks a defect that
 * allows or demands a photo and then takes, deletes, refuses or chooses a picture. Changes to the
 * camera functions are made by init scripts, which run before the scripts of a page, so they must
 * be added before the app is opened.
 */
import type { Page } from 'playwright-core';
import { configure } from './appDatabase';
import { test as browserTest, expect, pictureFile } from './browserTest';
import type { Driver } from './driver';

/**
 * Waits for the video before touching the page, since there is nothing to photograph until the
 * stream is shown.
 */
const test = browserTest.extend('takePhoto', ({ driver }) => async () => {
  await driver.sees('viewCamera', 'Take picture');
  await driver.screen.page().locator('video').waitFor();
  await driver.goesOn('viewList', 'Picture number');
});

/**
 * Both ways to notice a camera must agree: the list of devices is empty, and a request for a
 * stream fails with the error that browsers use for a missing device.
 */
const removeCamera = (page: Page) =>
  page.addInitScript(() => {
    navigator.mediaDevices.enumerateDevices = async () => [];
    navigator.mediaDevices.getUserMedia = () => Promise.reject(new DOMException('none', 'NotFoundError'));
  });

/** Goes from the first start to the camera, for a defect that may have a photo. */
async function openCamera(driver: Driver): Promise<void> {
  await driver.setsUp();
  await driver.startsCheck();
  await driver.opens('Brakes');
  await driver.marks('Leaks');
  // Marking alone does not open the camera when the photo is optional; the second cell of the row
  // does.
  await driver.cellsOf('Leaks').nth(1).click();
}

const LEAKS = {
  '.status': 'BRL',
  '.flags': { remark: 'no', image: { acquire: 'mandatory' } },
  '.addInfos': [],
};

/** A check list with one item. A defect of it needs a photo. */
const statusVehicleCheck = JSON.stringify([
  {
    status: {
      truck: {
        resultStatus: { '.status': 'OK' },
        brakes: { '.status': 'BR', '.info': true, leaks: LEAKS },
      },
    },
  },
  { addInfos: {} },
]);

test('a photo arrives with its defect, even if the sound of the shutter cannot be loaded', async ({
  readyDriver: driver,
  takePhoto,
  backend,
  page,
}) => {
  // There is no network, so the request for the sound gets no answer.
  await page.route('**/media/*', () => undefined);
  await driver.startsCheck();
  await driver.opens('Brakes');
  await driver.marks('Air reservoir');
  await driver.marks('Leaks');
  await driver.marks('Breakaway cable');
  // Three defects are marked, but only this one gets a photo, so the test can later see whether
  // the photo is attached to the right one.
  await driver.cellsOf('Leaks').nth(1).click();
  await takePhoto();
  await driver.screen.getByText('Rotate right').click();
  await page.screenshot({ path: pictureFile('photo of a defect') });
  expect(await driver.screen.locator('.mox-lines').innerText()).toMatch(
    /Timestamp: \d+\/\d+\/\d+ \d+:\d+ [AP]M/,
  );
  expect(await page.locator('video').count()).toBe(0);
  await driver.goesOn('viewVehicleCheckListParts', 'Brakes');
  await driver.leavesArea();
  await driver.goesOn('viewVehicleCheckResultList', 'Defect list');
  await driver.touchCell(4);
  await driver.signsOff();

  const [{ AddInfo }] = backend.state.vehicleChecks;
  // Every JPEG begins with the bytes FF D8 FF, which are "/9j/" in Base64. The 1000 further
  // characters rule out an empty picture.
  const photo = { ContentType: 'DAMAGE', FileType: 'JPG', Content: expect.stringMatching(/^\/9j\/.{1000}/) };
  const statuses = AddInfo!.VehicleList![0].StatusList!;
  expect(statuses).toContainEqual(
    expect.objectContaining({ Value: 'BRL', AddInfo: { ImageList: [expect.objectContaining(photo)] } }),
  );
  // Finds the word in the text of all statuses, so a photo attached to a second defect would be
  // noticed.
  expect(JSON.stringify(statuses).match(/ImageList/g)).toHaveLength(1);
});

test('a defect without its mandatory photo is not recorded, and the driver is asked before that', async ({
  openApp,
  driver,
  takePhoto,
  page,
}) => {
  await openApp();
  await driver.sees('view', 'Privacy policy');
  // The check list must be in place before the driver sets up the app and starts a check, because
  // it makes the photo of a leak mandatory.
  await configure(page, { masterData: { statusVehicleCheck } });
  await driver.setsUp();
  await driver.startsCheck();
  await driver.opens('Brakes');
  const isMarked = () => driver.screen.locator('.mox_icons_marked_invers_x').count();

  await driver.marks('Leaks');
  await driver.sees('viewCamera', 'Take picture');
  await page.goBack();
  await driver.sees('viewConfirmAbort', 'Really abort?');
  // Declines to abort, so the camera page is back and a photo can be taken.
  await driver.touchCell(3);
  await takePhoto();
  await driver.screen.locator('.mox_icons_cancel_circle').click();
  await driver.sees('view', 'Delete Picture?');
  await driver.goesOn('viewList', 'No Pictures available');
  await page.goBack();
  await driver.sees('viewConfirmAbort', 'Really abort?');
  await driver.goesOn('viewVehicleCheckListParts', 'Brakes');
  // The photo was deleted and the page left, so the mark must be gone as well. The count of videos
  // shows that no camera view remains.
  expect(await isMarked()).toBe(0);
  expect(await page.locator('video').count()).toBe(0);

  await driver.marks('Leaks');
  await takePhoto();
  await driver.goesOn('viewVehicleCheckListParts', 'Brakes');
  expect(await isMarked()).toBe(1);
});

test('a mandatory photo does not block a driver whose camera cannot be used', async ({
  openApp,
  driver,
  page,
}) => {
  await removeCamera(page);
  await openApp();
  await driver.sees('view', 'Privacy policy');
  // allowAbort is false, which would normally keep the driver on the photo page. The missing
  // camera must still open the way out through the question.
  await configure(page, {
    masterData: { statusVehicleCheck },
    imageCapture: { rules: { vehicleCheck: { allowAbort: false } } },
  });
  await driver.setsUp();
  await driver.startsCheck();
  await driver.opens('Brakes');
  await driver.marks('Leaks');
  await driver.sees('viewCamera', 'There is no camera');
  await driver.touchCell(3);
  await driver.sees('viewConfirmAbort', 'Really abort?');
  await driver.goesOn('viewVehicleCheckListParts', 'Brakes');
});

test('without a camera, the photo page shows a message and accepts a stored picture', async ({
  openApp,
  driver,
  page,
}) => {
  await removeCamera(page);
  await openApp();
  await openCamera(driver);
  await driver.sees('viewCamera', 'There is no camera');
  await page.screenshot({ path: pictureFile('no camera') });
  // The wait starts before the touch, because an event that fires earlier would be missed.
  const choosing = page.waitForEvent('filechooser');
  await driver.touchCell(4);
  const picture = Buffer.from('R0lGODlhAQABAAAAACwAAAAAAQABAAA=', 'base64');
  await (await choosing).setFiles({ name: 'tyre.gif', mimeType: 'image/gif', buffer: picture });
  await driver.sees('viewList', 'Picture number');
});

test('during a phone call, the photo page accepts stored pictures, and later pictures of the camera again', async ({
  openApp,
  driver,
  page,
}) => {
  // The clock must be replaced before the app loads, so that the app uses the controlled time from
  // its start.
  await page.clock.install();
  await page.addInitScript(() => {
    let isCalled = true;
    // The getter is on the prototype, so every track reports itself as muted until the call ends,
    // including tracks that are created later.
    Object.defineProperty(MediaStreamTrack.prototype, 'muted', { get: () => isCalled });
    const { mediaDevices } = navigator;
    const getUserMedia = mediaDevices.getUserMedia.bind(mediaDevices);
    mediaDevices.getUserMedia = async (constraints) => {
      const stream = await getUserMedia(constraints);
      addEventListener('call ends', () => {
        isCalled = false;
        // The flag changes before the event, so a listener that reads muted already gets false.
        stream.getTracks()[0].dispatchEvent(new Event('unmute'));
      });
      return stream;
    };
  });
  await openApp();
  await openCamera(driver);
  await driver.sees('viewCamera', 'Take picture');
  await driver.touchCell(4);
  await driver.sees('viewCamera', 'There is no camera');
  // Some browsers open the file chooser only within a second after a touch.
  await page.clock.pauseAt(Date.now() + 60_000);
  const choosing = page.waitForEvent('filechooser');
  await driver.touchCell(4);
  // Choosing nothing leaves the photo page open, so the same page can go back to the camera when
  // the call ends.
  await (await choosing).setFiles([]);
  await page.clock.resume();

  await page.evaluate(() => dispatchEvent(new Event('call ends')));
  await driver.screen.getByText('There is no camera').waitFor({ state: 'detached' });
  await driver.touchCell(4);
  await driver.sees('viewList', 'Picture number');
});
