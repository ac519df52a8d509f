/*
 * Builds the settings for signing a tour, including the pages before the signature. A scanned code
 * first passes through `mappingQRCode`, which puts null for a missing id, and `printJob` then
 * combines the result with the driver and the tour into fields for the printer. It returns null if
 * the code or the tour is absent.
 */
import {
  backEntry,
  cancelEntry,
  emptyEntry,
  type FooterEntry,
  footer,
  notesButtons,
  okEntry,
} from '../builders/footer';
import { noText } from '../builders/values';
import { jobDangerousGoods } from './dangerousGoods';

/**
 * Three empty entries keep OK in the fourth place, where the footer with four entries has it too.
 */
const okAlone = (entry: FooterEntry = okEntry()) => footer(emptyEntry(), emptyEntry(), emptyEntry(), entry);

/** Returns the data that the printer of a depot needs for the papers of the tour. */
const printJob = `function(){
  if (!QRCode || !process) return null;
  var text = function(value) { return { type: 'text', value: value }; };
  return {
    buID: text(QRCode.buID),
    printerID: text(QRCode.printerID),
    userID: text(self.registration.driverId()),
    docID: text('dangerousGoodsDocument'),
    fileID: text(process.target.refIdLabel)
  };
}()`;

/**
 * In the footer before the signature, `visible` follows the spread of `okEntry()` so that it wins.
 * OK is hidden only if the step parameter is exactly false; an undefined one leaves it visible.
 */
export const tourSignature = () => ({
  showInfoBeforeSignature: "'processInfo'",
  showDangerousGoodsConfirmation: 'false',
  showTourPreProcessInfo: 'false',
  showTourBarcodeInfo: 'false',
  // This text has quotes here, but none in `processConfirm`.
  proCfmStatus: "'CFM'",
  keyValuePareInital: 'false',
  keyValueDangerousGoodsConfirmation: 'false',
  ...noText('checkConditionCallProcess', 'checkConditionCallSignature'),
  signatureSumTemplate: 'masterData/templates/signature/tourSignatureSum',
  tourSignatureDangerousGoodsConfirmation: { footerEntries: footer() },
  tourSignatureBarcodeInfo: { footerEntries: okAlone() },
  followWorkflow: [],
  tourSignaturePreProcessInfo: {
    conditionShowInfoForProcess: 'true',
    mappingQRCode:
      '{buID: QR && QR.buID ? QR.buID : null, printerID: QR && QR.printerID ? QR.printerID : null}',
    keyValuePairs: printJob,
    footerEntries: okAlone({
      ...okEntry(),
      visible: "$root.getViewStepParam($element, 'viewAgain') !== false",
    }),
  },
  tourSignatureProcessInfo: {
    ...jobDangerousGoods(),
    footerEntries: footer(backEntry(), emptyEntry(), cancelEntry(), okEntry()),
  },
  notes: notesButtons(),
});
