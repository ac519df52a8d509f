import JsBarcode from 'jsbarcode';
import { type BindingHandler, unwrap } from 'knockout';
import { drawQrCode, showCode } from './codeImages';

/** Shows `data` as a barcode of the given `format`. */
export const barcode: BindingHandler = {
  update(element: Element, valueAccessor) {
    const options = unwrap(valueAccessor());
    options.displayValue ??= false;
    const draw =
      options.format === 'qrcode'
        ? drawQrCode
        : (image: HTMLImageElement, data: string) => JsBarcode(image, data, options);
    showCode(element, unwrap(options.data), draw);
  },
};
