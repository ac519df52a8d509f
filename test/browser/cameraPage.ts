/** Runs in the page: the camera service with the camera of the browser. */
import { createBridge } from '../../platform/bridge';
import { camera } from '../../platform/browser/camera';
import { createPlatform } from '../../platform/createPlatform';
import { registerTestPlugin } from '../../platform/testing/plugins';
import type { CameraOptions } from '../../src/contracts/camera';
import { Container } from '../../src/core/dependencyInjection';
import { Camera } from '../../src/device/camera';
import { MdSettings } from '../../src/masterData/mdSettings';

const bridge = createBridge();
const plugin = registerTestPlugin(bridge, 'Camera', camera);
const service = Container.get(Camera);
const getView = () => document.getElementById('view')!;

/** Shows an element for the preview on a page that can scroll. */
export function start(options?: CameraOptions): void {
  document.body.innerHTML = `
    <div id="page" style="padding: 20px; height: 2000px">
      <div id="head" style="height: 100px"></div>
      <div id="view" style="width: 200px; height: 150px"></div>
    </div>`;
  service.initialize(createPlatform(bridge).camera);
  service.bind(getView(), options);
  plugin.calls.length = 0;
}

export const bind = (options: CameraOptions) => service.bind(getView(), options);
export const takePicture = async () => (await service.takePicture()).image;
export const unbind = () => service.unbind();
export const zoomIn = () => service.zoomIn();
export const pressTrigger = () => plugin.emit('takePicture');
export const changeSettings = (settings: object) =>
  Container.get(MdSettings).setTemporarySettings({ core: { camera: settings } });

const streams: MediaStream[] = [];
let isBroken = false;
const { mediaDevices } = navigator;
const getUserMedia = mediaDevices.getUserMedia.bind(mediaDevices);
mediaDevices.getUserMedia = async (constraints) => {
  if (isBroken) throw new DOMException('in use', 'NotReadableError');
  const stream = await getUserMedia(constraints);
  streams.push(stream);
  return stream;
};

/** Returns how often the camera was opened, and how many of these streams are still active. */
export const countStreams = () => [streams.length, streams.filter(({ active }) => active).length];

/** Ends the stream of the camera, as a phone call does. The page gets the event. */
export function takeCameraAway(): void {
  const [track] = streams[streams.length - 1].getTracks();
  track.stop();
  track.dispatchEvent(new Event('ended'));
}

/** Filled by the test: for each event about the preview, whether it is shown. */
export const shown: boolean[] = [];

export async function countColors(uri: string): Promise<number> {
  const picture = Object.assign(new Image(), { src: uri });
  await picture.decode();
  const { width, height } = picture;
  const surface = Object.assign(document.createElement('canvas'), { width, height }).getContext('2d')!;
  surface.drawImage(picture, 0, 0);
  return new Set(new Uint32Array(surface.getImageData(0, 0, width, height).data.buffer)).size;
}

/** Makes the camera fail, as if another app were using it. */
export function breakCamera(): void {
  isBroken = true;
}

export function repairCamera(): void {
  isBroken = false;
}

/** Returns the calls of the plugin since the last time. */
export const takeCalls = () => plugin.calls.splice(0);

/** Makes the next configuration of the camera fail. */
export function failOnce(): void {
  const { configure } = plugin.answers;
  plugin.answers.configure = () => {
    plugin.answers.configure = configure;
    throw new Error('busy');
  };
}

export function describePreview(): string {
  const frame = document.querySelector('video')?.parentElement;
  if (!frame) return 'none';
  if (getComputedStyle(frame).visibility === 'hidden') return 'hidden';
  const [wanted, shown] = [getView(), frame].map((element) => {
    const { x, y, width, height } = element.getBoundingClientRect();
    return [x, y, width, height].join();
  });
  return shown === wanted ? 'over the element' : `at ${shown}, not at ${wanted}`;
}
