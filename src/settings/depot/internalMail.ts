/*
 * Builds the menus, footers and filters for mail in three stages: leaving a depot, on a tour and
 * arriving at a depot. An entry hands its status, key and answer to a step through `stepTo`. The
 * tour uses the status `HPT`, and the arriving stage filters the status history for the same code,
 * so the two must change together. The entry for all mails is the same one as for a single mail,
 * only with the step `setAllStatus`.
 */
import { json, stepTo } from '../builders/clicks';
import { cancelEntry, emptyEntry, footer, footerEntry, okEntry } from '../builders/footer';
import { entry, menu } from '../builders/menu';
import { noText } from '../builders/values';

const MAILS = 'mox_icons_forwardedmail';
/**
 * True gives `internalMail.yes` and false `internalMail.no`, without the inner quotes that the
 * captions have.
 */
const answer = (isYes: boolean) => `internalMail.${isYes ? 'yes' : 'no'}`;

/** An answer to the question whether the mail was handed over. */
const statusEntry = (
  caption: string,
  key: string,
  status: string,
  isYes: boolean,
  icon = MAILS,
  result = 'setStatus',
) =>
  entry({
    caption: `'internalMail.${caption}${isYes ? 'Yes' : 'No'}'`,
    icon: `'${icon}'`,
    ...stepTo(result, { status, key: `internalMail.${key}`, value: answer(isYes), valueType: 'string' }),
  });

const DELETED = 'mox_icons_delete_message';
/**
 * Without an argument, `result` is undefined and the default `setStatus` of `statusEntry` applies.
 */
const notTransferred = (result?: string) =>
  statusEntry('depotOut.depotTransfer', 'depotTransfer', 'HPDNM', false, DELETED, result);
/**
 * `MAILS` is passed although it is the default, because `result` comes after it.
 * `returned('setAllStatus')` has the caption `'internalMail.depotIn.depotReturnYes'` and the
 * status `HPDA`.
 */
const returned = (result?: string) =>
  statusEntry('depotIn.depotReturn', 'depotReturn', 'HPDA', true, MAILS, result);

const statusMenu = (...entries: ReturnType<typeof entry>[]) => menu("'internalMail.title'", entries);

/** Entries without a status: the mail was taken along, or it was not. */
const confirmations = (result: string) => ({
  entries: [true, false].map((isYes) =>
    entry({
      caption: `'internalMail.${result}${isYes ? 'Ok' : 'NotOk'}'`,
      icon: "''",
      enable: '',
      ...stepTo(result, { key: `internalMail.${result}`, value: answer(isYes) }),
    }),
  ),
});

/**
 * `result` is pasted between single quotes into the text of a function, so it must not contain a
 * single quote itself.
 */
const inputEntry = (icon: string, result: string, visible: string) =>
  footerEntry({
    enable: 'true',
    icon: `'mox_icons_${icon}'`,
    click: `function (data, event) { $root.step(data, event, '${result}', null);}`,
    visible,
  });

/**
 * The two input entries have opposite `visible` conditions, so one of them shows at a time:
 * `newentry` while the input field is off, `pen` while it is on. Change both conditions together.
 */
const view = () => ({
  footerEntries: footer(
    emptyEntry(),
    inputEntry('newentry', 'enableInputField', '!$root.enableInputField()'),
    inputEntry('pen', 'disableInputField', '$root.enableInputField()'),
    cancelEntry(),
    okEntry(),
  ),
});

const scanStatus = () => ({ ...noText('status', 'key', 'value'), valueType: 'string' });
/**
 * A function, so that the leaving and the arriving stage get separate arrays.
 */
const CHECKPOINTS = () => ['GROUPAGE_SERVICE_DELIVERY', 'GROUPAGE_SERVICE_PICKUP'];

/** Settings for mail between depots, which is transported by a tour. */
export const internalMail = () => ({
  depotOut: {
    allowedBarcodeTypes: ['depotOut'],
    checkpoints: CHECKPOINTS(),
    menus: {
      statusMenu: statusMenu(
        statusEntry('depotOut.depotTransfer', 'depotTransfer', 'HPDM', true),
        notTransferred(),
      ),
      statusAllMenu: statusMenu(notTransferred('setAllStatus')),
    },
    setScanStatus: scanStatus(),
    barcodeCheck: '',
    view: view(),
    tourState: -1,
  },
  tour: {
    transactionStatus: 'HPT',
    allowedBarcodeTypes: ['tourDelivery', 'tourPickup'],
    barcodeCheck: '',
    mailDeliveryEntries: confirmations('deliver'),
    mailPickupEntries: confirmations('pickup'),
    view: view(),
  },
  depotIn: {
    allowedBarcodeTypes: ['depotIn'],
    checkpoints: CHECKPOINTS(),
    filterData: [
      { filter: 'statusHistory', status: [json({ status: 'HPT', key: 'Abgeholt', value: 'Ja' })] },
    ],
    menus: {
      statusMenu: statusMenu(returned(), statusEntry('depotIn.depotReturn', 'depotReturn', 'HPDNA', false)),
      statusAllMenu: statusMenu(returned('setAllStatus')),
    },
    setScanStatus: scanStatus(),
    barcodeCheck: '',
    view: view(),
    tourState: -1,
  },
});
