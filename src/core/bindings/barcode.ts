import JsBarcode from 'jsbarcode';
import { type BindingHandler, unwrap } from 'knockout';
import { fillWithImage, showQrCode } from './codeImages';

/** Shows `data` as a code of the given `format`. */
export const barcode: BindingHandler = {
  update(element: Element, valueAccessor) {
    const options = unwrap(valueAccessor());
    const data = unwrap(options.data);
    options.displayValue ??= false;
    if (options.format === 'qrcode') showQrCode(element, data);
    else JsBarcode(fillWithImage(element), data, options);
  },
};
