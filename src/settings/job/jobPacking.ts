/*
 * Puts together the packing settings: a few general values, then one block for each name in
 * CHECKPOINTS, with deviations for the two checkpoints for empties and for NEUTRAL. Small
 * functions build the signature page, the menu and the two address lines of the list. Real
 * booleans stand next to strings such as 'false', which hold expressions. The two kinds can't be
 * swapped freely, because an unevaluated string 'false' counts as true in JavaScript.
 */
import { homeDelivery, perCheckpoint } from '../builders/checkpoints';
import { step } from '../builders/clicks';
import { backButton, cancelEntry, emptyEntry, footer, signedEntry } from '../builders/footer';
import { entry, menu } from '../builders/menu';
import { signaturePad } from '../builders/signaturePad';
import { noList, off } from '../builders/values';

/**
 * Decides which checkpoints get the block of packing settings. The ones with their own values in
 * jobPacking all occur here. `as const` keeps the names written out here as literal types instead
 * of widening them to string.
 */
const CHECKPOINTS = [
  'GROUPAGE_SERVICE_DELIVERY',
  'GROUPAGE_SERVICE_PICKUP',
  'CARGO_PRECARRIER_LOAD',
  'CARGO_PRECARRIER_UNLOAD',
  'CARGO_CARRIER_LOAD',
  'CARGO_CARRIER_UNLOAD',
  'GROUPAGE_SERVICE_PICKUP_EMPTIES',
  'GROUPAGE_SERVICE_DELIVERY_EMPTIES',
  ...homeDelivery,
  'SERVICE',
  'NEUTRAL',
] as const;

/** Returns an expression for the origin of packing: the sender of its consignment, or else the address of its stop. */
const ofSender = (...fields: string[]) => {
  // For the fields street and city of job().target.dispatcher, this gives
  // $root.concatWithSpace(job().target.dispatcher.street, job().target.dispatcher.city).
  const join = (address: string) =>
    `$root.concatWithSpace(${fields.map((field) => `${address}.${field}`).join(', ')})`;
  // The order matters: a consignment wins over its stop if both exist. Each check also guards the
  // read of target after it. The same field names are read from both kinds of address.
  return `job() ? ${join('job().target.dispatcher')} : tra() ? ${join('tra().target.address')} : ''`;
};

/**
 * Three empty entries come first so that signedEntry takes the fourth place of the footer. The
 * result of signaturePad is spread last, so its keys win over equal ones above.
 */
const packingSignature = () => ({
  signature: 'off',
  signerType: "'employee'",
  flags: { entries: [] },
  allowCameraForSignature: false,
  prefillSignerName: '',
  ...off('showAdressInfo', 'showSignOnPackingNote'),
  footerSignature: { footerEntries: footer(emptyEntry(), emptyEntry(), emptyEntry(), signedEntry()) },
  ...signaturePad(),
});

/**
 * The back button is added next to the result of menu, as no footer is passed to it here.
 * prepairPackingMenu takes the other way and passes a whole footer as the third argument.
 */
const packingMenu = () => ({
  ...menu("'jobPacking.title'", [
    entry({ caption: "'jobPacking.copy'", click: step('inherit') }),
    entry({ caption: "'jobPacking.packaged'", enable: 'false' }),
  ]),
  footerBtn1: backButton(),
});

/** Settings for counting packing, and for differences between the counts. */
export const jobPacking = () => ({
  ...off('collectivePacking', 'showSum'),
  packingTextOrder: 'translation-text-id',
  ...perCheckpoint(
    CHECKPOINTS,
    () => ({
      packingTemplate: 'masterData/templates/packing/packingTable',
      allowAbort: true,
      enableScanner: false,
      scanCompareValue: 'packingId',
      checkConditionCallPacking: '',
      showInfoBeforePacking: "{show: false, infoDialogText: '', infoDialogIcon: ''}",
      showPackingPrepairMenu: 'false',
      ...noList('packingLists'),
      viewPackingSummary: 'false',
      conditionPackingPlausible: 'false',
      allowedPackingList: "['MASTER_DATA']",
      ...off('useOnlyPackingMasterData', 'chooseNewPackingFromList', 'addOnlyNewPackingFromList'),
      ...off('sortByMasterData', 'showReturnsPacking', 'empties', 'exchangeOnly', 'editNotExchangable'),
      ...off('loadingEquipment', 'packingAccount'),
      processingLevel: 'job',
      collection: false,
      prefillData: { deliver: 'none', return: 'none', acceptedDeliver: 'none' },
      firstColumnEdit: true,
      limitFirstColumnInputValue: 'true',
      limitInputValue: 'false',
      showPlusMinusButtons: true,
      ...off('useConversePackingData', 'useConversePackingIcons', 'useConverseCheckRules'),
      ...off('defaultPackingStatus', 'useAddressFromJobIfOptional'),
      noPackingDiff: 'false',
      differenceReasonCodes: "['MASTER_DATA']",
      maxNumberOfDifferenceReasonCodes: 4,
      editOnlyDifferences: false,
      collectivePackingDiff: 'false',
      collectiveDifference: {
        collectiveDifferenceReasonCodes: "['MASTER_DATA']",
        stepNextByClick: false,
      },
      palletsStorageRoom: false,
      noPackingDiffActivatedPalletsStorageRoom: 'true',
      useAcceptedDeliver: 'self.checkpointSettings.palletsStorageRoom',
      valuesForPackingDiffWithAccepted: 'accepted',
      packingSignature: packingSignature(),
      imageCapture: { enable: 'false', imageRule: "'packing'" },
      list: {
        line1: { i18n: ofSender('name1', 'name3', 'country'), css: "'mox-text-bold'" },
        line2: { i18n: ofSender('street', 'streetNumber', 'city'), css: "'mox-text-bold'" },
      },
      packingMenu: packingMenu(),
      prepairPackingMenu: menu("'jobPacking.title'", [], footer(emptyEntry(), emptyEntry(), cancelEntry())),
    }),
    {
      GROUPAGE_SERVICE_PICKUP_EMPTIES: { empties: true },
      GROUPAGE_SERVICE_DELIVERY_EMPTIES: { empties: true },
      NEUTRAL: {
        exchangeOnly: true,
        loadingEquipment: true,
        useConversePackingIcons: true,
        noPackingDiff: 'true',
      },
    },
  ),
});
