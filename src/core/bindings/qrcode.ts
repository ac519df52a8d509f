import { type BindingHandler, unwrap } from 'knockout';
import { drawQrCode, showCode } from './codeImages';

/** Shows a text as QR code. */
export const qrcode: BindingHandler = {
  update: (element: Element, valueAccessor) => showCode(element, unwrap(valueAccessor()), drawQrCode),
};
