import { type BindingHandler, unwrap } from 'knockout';
import { showQrCode } from './codeImages';

/** Shows a text as QR code. */
export const qrcode: BindingHandler = {
  update: (element: Element, valueAccessor) => showQrCode(element, unwrap(valueAccessor())),
};
