/*
 * Hands the device services their plugins in three stages. The device, the MDM service and the
 * device ids come first and are awaited one after another. Then a group of services gets its
 * plugins without holding up the start. The services in `reading` come last: they run side by
 * side, and the start waits for them for a limited time.
 */
import type { Platform } from '../../platform/plugins';
import { Camera as CameraContract } from '../contracts/camera';
import { Interactor as InteractorContract } from '../contracts/interactor';
import { Container } from '../core/dependencyInjection';
import { ignoreError } from '../core/ignoreError';
import { waitAtMost } from '../core/waitAtMost';
import { AudioManager } from './audio';
import { Battery } from './battery';
import { Bluetooth } from './bluetooth';
import { Camera } from './camera';
import { ControlChannel } from './controlChannel';
import { Device } from './device';
import { Dimensioning } from './dimensioning';
import { ECMR } from './ecmr';
import { File } from './file';
import { Interactor } from './interactor';
import { Location } from './location';
import { Mdm } from './mdm';
import { Navigation } from './navigation';
import { Network } from './network';
import { NFC } from './nfc';
import { Notification } from './notification';
import { Overlay } from './overlay';
import { Payment } from './payment';
import { Phone } from './phone';
import { Printer } from './printer';
import { Scanner } from './scanner';
import { SerialPort } from './serialPort';
import { Keyboard, SpeechToText } from './speechToText';
import { Store } from './store';
import { Transponder } from './transponder';
import { TextToSpeech } from './tts';
import { WiFi } from './wifi';

/**
 * Milliseconds that the start waits for the plugins. A plugin that does not answer must not keep the driver from
 * working. Values that it reports later are still used.
 */
const TIMEOUT = 5000;

/** Starts the services with their plugins. Resolves when they have read what the rest of the start needs. */
export async function startDeviceServices(platform: Platform): Promise<void> {
  // The import aliases keep a contract apart from the implementation of the same name. The lookup
  // is inside a function, so this line alone does not ask the container for the camera.
  Container.provide(CameraContract, () => Container.get(Camera));
  Container.provide(InteractorContract, () => Container.get(Interactor));
  const device = Container.get(Device);
  // The first three steps are strictly sequential. If one of them rejects, the start rejects too,
  // and the services below get no plugin.
  await device.initialize(platform.app, platform.device);
  await Container.get(Mdm).initialize(platform._mdm);
  // Comes after both initializations, since `findDeviceIds` combines the ids of the agent with
  // those of the device.
  await device.waitForDeviceIds();
  Container.get(AudioManager).initialize(platform.audio);
  // Not awaited, so the start goes on while the network service is still busy. The handler is
  // needed because nobody else would receive a rejection of this promise.
  Container.get(Network).initialize(platform.network).catch(ignoreError);
  Container.get(ControlChannel).initialize(platform.controlChannel);
  Container.get(Bluetooth).initialize(platform._bluetooth);
  Container.get(Camera).initialize(platform.camera);
  Container.get(NFC).initialize(platform.nfc);
  Container.get(Overlay).initialize(platform._overlay);
  Container.get(Interactor).initialize(platform.app);
  Container.get(TextToSpeech).initialize(platform.textToSpeech);
  Container.get(ECMR).initialize(platform._ecmr);
  Container.get(Keyboard).initialize(platform.keyboard);
  Container.get(Payment).initialize(platform._payment);
  Container.get(Printer).initialize(platform._printer);
  Container.get(SerialPort).initialize(platform._serialPort);
  Container.get(Navigation).initialize(platform.navigation);
  Container.get(Notification).initialize(platform.notification);
  Container.get(SpeechToText).initialize(platform.speechToText);
  Container.get(Store).initialize(platform.store);
  Container.get(Dimensioning).initialize(platform._dimensioning);
  // The calls start while this array is built, so they overlap, and the time limit covers them
  // together and not one by one. `WiFi` and `Phone` share the network plugin with `Network` above.
  const reading = [
    Container.get(File).initialize(platform.file),
    Container.get(WiFi).initialize(platform.network),
    Container.get(Phone).initialize(platform.network),
    Container.get(Scanner).initialize(platform.scanner),
    Container.get(Transponder).initialize(platform._transponder),
    Container.get(Location).initialize(platform.location),
    Container.get(Battery).initialize(platform.battery),
  ];
  // If six of the seven are ready after 200 ms and one does not answer, the start goes on after
  // 5000 ms. Giving up the wait does not cancel the slow call.
  await waitAtMost(TIMEOUT, Promise.all(reading), undefined);
}
