const accepted = 'media/scanner_ok.mp3';
const refused = 'media/scanner_not_ok.mp3';

/**
 * A sound for dialogs with a certain text. `template` is the translation key of this text, or "always" for every
 * dialog.
 */
interface DialogSound {
  template: string;
  sound: string;
  loop: boolean;
  volume: number; // 1 to 100
  vibration: boolean;
}

/** The media files of the sounds, by their names. */
const sources: Record<string, string | { path: string; file: string }> = {
  newmessage: 'media/new_message.mp3',
  newtourdata: 'media/new_order.mp3',
  camerashutter: 'media/camera_shutter.mp3',
  scanner: accepted,
  secondScan: accepted,
  firstUnitScan: accepted,
  secondUnitScan: accepted,
  firstMasterScan: accepted,
  firstJobScan: accepted,
  secondJobScan: accepted,
  firstTransactionScan: accepted,
  secondTransactionScan: accepted,
  scannerDeny: refused,
  unknownBarcode: refused,
  popup: 'media/popup.mp3',
  customer1: '',
  customer2: '',
  customer3: '',
  customer4: '',
  customer5: '',
  customer6: '',
  customer7: '',
  customer8: '',
  customer9: '',
  customer10: '',
  ringtone: { path: '', file: '' },
};

export const audio = { dialogSounds: [] as DialogSound[], sources };
