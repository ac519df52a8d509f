import { BusyStack } from '../core/busyStack';
import { Container } from '../core/dependencyInjection';
import { Mediator } from '../core/mediator';
import { ObjectFactory } from '../core/objectFactory';
import { RepositoryMapper, WebServiceMapper } from '../core/objectMapper';
import { ObjectSerializer } from '../core/objectSerializer';
import { AudioManager } from '../device/audio';
import { Battery } from '../device/battery';
import { Camera } from '../device/camera';
import { ControlChannel } from '../device/controlChannel';
import { Dimensioning } from '../device/dimensioning';
import { ECMR } from '../device/ecmr';
import { InputBlocker } from '../device/inputBlocker';
import { Interactor } from '../device/interactor';
import { Location } from '../device/location';
import { NFC } from '../device/nfc';
import { Overlay } from '../device/overlay';
import { Payment } from '../device/payment';
import { Printer } from '../device/printer';
import { SerialPort } from '../device/serialPort';
import { Keyboard, SpeechToText } from '../device/speechToText';
import { TextToSpeech } from '../device/tts';
import { MdCustomer } from '../masterData/mdCustomer';
import { MdPacking } from '../masterData/mdPacking';
import { ThemeModule } from '../model/appearance/themeModule';
import { DriveTime } from '../model/driveTime/driveTime';
import { Model } from '../model/model';
import { BackupManager } from './backup';
import { Channel } from './controlChannelLogic';
import { Cursor } from './cursor';

/** Services that are members of neither the application nor the model. */
// biome-ignore format: a table
const services: Record<string, new () => object> = {
  audio: AudioManager, backup: BackupManager, battery: Battery, busyStack: BusyStack,
  controlChannel: ControlChannel, controlChannelLogic: Channel, cursor: Cursor, dimensioning: Dimensioning,
  driveTime: DriveTime, ecmr: ECMR, interactor: Interactor, keyboard: Keyboard, location: Location,
  mdCustomer: MdCustomer, mdPacking: MdPacking, mediator: Mediator, moxCamera: Camera, nfc: NFC,
  objectFactory: ObjectFactory, objectSerializer: ObjectSerializer, overlay: Overlay, payment: Payment,
  printer: Printer, repositoryMapper: RepositoryMapper, serialPort: SerialPort, speechToText: SpeechToText,
  stack: InputBlocker, themeModule: ThemeModule, tts: TextToSpeech, webserviceMapper: WebServiceMapper,
};

/**
 * Returns `this` for scripts of remote support: the application, with all services under the names that the scripts
 * know.
 */
export const createScriptScope = (application: object): object =>
  new Proxy(application, {
    get(target, name) {
      if (name in target) return Reflect.get(target, name);
      const service = services[name as string];
      return service ? Container.get(service) : Reflect.get(Container.get(Model), name);
    },
  });
