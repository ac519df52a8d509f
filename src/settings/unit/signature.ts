/*
 * Builds the settings for two signature steps: that of a customer at pickup and delivery, and that
 * for a stop's storage room for pallets. Both use `perCheckpoint` with a function that creates the
 * settings, and share the templates and the footer layout. Much of the behaviour is held as
 * expression strings, which refer to `$root`, `self` or a scanned code by name, so a misspelled
 * name there is not found by the type checker. The customer's settings also contain the identity
 * check, where one expression maps the scanned code and another compares the result with the
 * consignment.
 */
import { perCheckpoint, tourStopsAndService } from '../builders/checkpoints';
import { dataStep, quoted, step } from '../builders/clicks';
import {
  backEntry,
  cancelEntry,
  emptyEntry,
  type FooterEntry,
  footer,
  footerEntry,
  okEntry,
  signedEntry,
} from '../builders/footer';
import { signaturePad } from '../builders/signaturePad';
import { noText, off, on } from '../builders/values';
import electronicSignature from './electronicSignature.png?inline';

/** Whether the screen is turned to the driver again, and nothing is signed yet. */
const isUnsigned = '!$root.device.deviceScreenTurned() && !$root.signature.signatureAvailable()';

/**
 * Aborting is possible only until the screen is turned or a signature exists. After that the entry
 * is disabled, so a signature that was given can't be dropped with it.
 */
const cancelUnsignedEntry = () =>
  footerEntry({ enable: isUnsigned, click: dataStep('abort'), icon: "'mox_icons_cancel'" });

/**
 * Four places, of which the second stays empty. The customer's page puts a way back into the
 * first, and so does the storage room, with a step of its own. The summary passes nothing and gets
 * an empty entry there.
 */
const signatureFooter = (first: FooterEntry = emptyEntry()) =>
  footer(first, emptyEntry(), cancelUnsignedEntry(), signedEntry());

/**
 * Both kinds of signature spread these paths into their settings, so a change here affects the two
 * of them.
 */
const templates = () => ({
  signatureSumTemplate: 'masterData/templates/signature/signatureSum',
  signatureDetailTemplate: 'masterData/templates/signature/signatureDetails',
  signaturePalletsStorageRoomTemplate: 'masterData/templates/signature/signaturePalletsStorageRoom',
});

/**
 * The `id` values identify the types, and `text` is built as a key below `jobLegitimationControl`.
 * `MIN8` must stay in the list as long as `signerIdTypeForESigned` names it. Each call returns new
 * objects, so the lists for signer and co-signer are independent of each other.
 */
const idTypes = () =>
  [
    ['SVK', 'swedishDrivingLicense'],
    ['SVP', 'swedischPassPort'],
    ['NIK', 'swedishIdCard'],
    ['EUK', 'europeanDrivingLicense'],
    ['INP', 'internationalPassport'],
    ['MIN8', 'electronicSignature'],
  ].map(([id, name]) => ({
    id,
    text: `jobLegitimationControl.${name}`,
    dataDefinitionSubType: '',
    recType: 'UNDEFINED',
  }));

/**
 * Missing fields become null, and a missing code as a whole does too, so `isCodeOfJob` can read
 * the result without checking it first. For example, `{B: '42', S: '7'}` gives authorizationCode
 * '42', label '7' and name null.
 */
const readIdCode = `{
  id: QRCode && QRCode.id ? QRCode.id : 'xxxxxxxxxx',
  authorizationCode: QRCode && QRCode.B ? QRCode.B : null,
  label: QRCode && QRCode.S ? QRCode.S : null,
  name: QRCode && QRCode.N ? QRCode.N : null
}`;

/** Whether the scanned code belongs to this consignment. */
const isCodeOfJob = `function(){
  var target = self.groupage.data().job()[0].target;
  var code = mappedLegimitationQRCode;
  return !!target.authorizationCode && target.authorizationCode === code.authorizationCode && target.refIdLabel === code.label;
}()`;

/**
 * `mappingQRBarcode` and `validationQRCode` belong together: the second reads the fields
 * `authorizationCode` and `label` that the first creates, so rename them in both. The OK entry is
 * enabled in two ways, either by the page's own check or by an electronic legitimation with the
 * result 'valid'.
 */
const legitimationControl = () => ({
  useQRCodeForESign: false,
  mappingQRBarcode: readIdCode,
  validationQRCode: isCodeOfJob,
  signatureForESigned: quoted(electronicSignature),
  signerIdTypeForESigned: 'MIN8',
  conditionCallSignatureDirectAfterESigned: 'false',
  conditionCallLegitimationControl: 'false',
  infoHeader: 'tra',
  conditionOptionalCapture: 'false',
  captureCoSignerId: true,
  signerIdTypeList: idTypes(),
  coSignerIdTypeList: idTypes(),
  footerEntries: footer(
    backEntry(),
    emptyEntry(),
    cancelEntry(),
    okEntry("$root.viewAllowNext($element) || $root.isLegitimationESigned() === 'valid'"),
  ),
});

/** Settings for the signature of a customer. */
export const signature = () =>
  perCheckpoint(['GROUPAGE_SERVICE_PICKUP', 'GROUPAGE_SERVICE_DELIVERY'], () => ({
    showAdressInfo: false,
    ...on('showJobInfo', 'showSalutationButton', 'chooseLastSigner'),
    requestLastSigner: { enable: 'false', searchBy: 'ADDRESS_ID' },
    showTurnButton: true,
    showSignOnShippingNote: "'user'",
    ...off('showSignatureRefused', 'showNoCustomer'),
    showDeposit: "'user'",
    showPrivat: true,
    ignoreSignOnShippingNote: false,
    showSignatureNoteDialog: true,
    getStatusHistoryForLevel: '',
    ...off('editEmail', 'changeStatusTime', 'allowCamera'),
    allowQRSignature: 'false',
    mappingQRBarcode: '{authorization: QR && QR.authorizationCode ? QR.authorizationCode : null}',
    ...on('showPackingSeparateLine', 'showMultipleShipmentStatus', 'countNumberOfTransportUnits'),
    getNextStep: 'checkFlags',
    signerType: "'customer'",
    coSignerType: "'employee'",
    ...noText('prefillSignerName', 'prefillCoSignerName'),
    ...signaturePad(),
    turnToSign: false,
    orientation: 1,
    turnOrientation: 9,
    satisfactionRating: {
      enabled: ['off'],
      beforeSignature: 'signer',
      codes: 'satisfactionRating/codeGroups/group1',
    },
    ...templates(),
    flags: {
      entries: [
        {
          flagName: 'deposit_permission',
          rule: 'deposit_permission',
          contentType: 'DEPOSIT_PERMISSION',
          workflow: 'imageCapture',
          condition: 'true',
          eachJob: false,
        },
      ],
    },
    legitimationControl: legitimationControl(),
    footerEntries: signatureFooter(
      footerEntry({ enable: isUnsigned, click: step('prev'), icon: "'mox_icons_leave_dialog'" }),
    ),
    footerSignatureSummaryEntries: signatureFooter(),
  }));

/** Settings for the signature for the room in which a stop stores its pallets. */
export const palletsStorageRoomSignature = () =>
  perCheckpoint(tourStopsAndService, () => ({
    showAdressInfo: false,
    ...on('showJobInfo', 'showSalutationButton'),
    ...off('changeStatusTime', 'showSignatureNoteDialog'),
    ...on('ignoreSignOnShippingNote', 'showPackingSeparateLine', 'showMultipleShipmentStatus'),
    turnToSign: false,
    getNextStep: 'next',
    countNumberOfTransportUnits: true,
    ...templates(),
    orientation: 1,
    turnOrientation: 9,
    flags: { entries: [] },
    footerEntries: signatureFooter({ ...backEntry(), click: step('storageRoom') }),
  }));
