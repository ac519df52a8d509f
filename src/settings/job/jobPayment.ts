/*
 * Describes how collected money is entered, checked and confirmed. Three expressions handle the
 * totals: one derives the planned sum, one picks the number to start editing with, and one tells
 * whether the edited sum is too low. Menus offer the payment method and the people to call about a
 * lower sum, and the card payment uses the expressions of jobPaymentRequest. The expressions run
 * later against self or $root. The starting number can fall back to self.totalPreset(), so the
 * preset has to be there first.
 */
import { step, stepTo } from '../builders/clicks';
import { backEntry, cancelEntry, emptyEntry, footer, footerEntry, okEntry } from '../builders/footer';
import { entry, menu } from '../builders/menu';
import { off } from '../builders/values';
import { cardPayment, closeBatch, isPaid, receiptNo } from './jobPaymentRequest';

/**
 * Both sums go through formatPayment because they are texts, and as texts '1.080,50' would sort
 * before '80,50'. With 80,50 planned, 80,40 gives true and 80,50 gives false. The method AGREEMENT
 * gives false for every sum. formatPayment is called detached from self.payment, so it must not
 * rely on `this`. The final () runs the function, which makes the rule's value a boolean.
 */
const isTooLittle = `function(){
  var amount = self.payment.formatPayment;
  return amount(self.totalEdit()) < amount(self.totalPreset()) && self.selectedPaymentMethod() !== 'AGREEMENT';
}()`;

/**
 * Cell 0 only supplies the currency; the sum comes from paymentCount under that currency. A total
 * of 80.5 for EUR gives '80.5', and a missing cell or currency gives '0'.
 */
const plannedTotal = `function(){
  var planned = self.payment.getEditPayment(0);
  var total = planned && self.payment.paymentCount[planned.currency()];
  return total ? String(total.value) : '0';
}()`;

/**
 * Cell 1 holds the entered value, and String keeps its notation: 12 gives '12', and '12,50' stays
 * '12,50'. A value of 0 or a missing cell falls back to the preset.
 */
const enteredTotal = `function(){
  var entered = self.payment.getEditPayment() && self.payment.getEditPayment()[1];
  return entered && self.payment.formatPayment(entered.value()) > 0 ? String(entered.value()) : self.totalPreset();
}()`;

/**
 * The !! turns a missing list of methods into false, so the entry is disabled instead of failing.
 * The icon is an object of class names in which mox-green is true only for the selected method.
 */
const methodEntry = (method: string, result: string, icon: string) =>
  entry({
    caption: `'jobPayment.method.${method}'`,
    ...stepTo(result, {}),
    enable: `!!$root.viewPaymentMethod() && $root.viewPaymentMethod().indexOf('${method}') >= 0`,
    icon: `{'${icon}': true, 'mox-green': $root.selectedPaymentMethod() === '${method}'}`,
  });

/**
 * The result 'AGREEMENT' is the same code for which isTooLittle accepts a lower sum.
 */
const menuEntry = (name: string, result: string) =>
  entry({
    caption: `'jobPayment.paymentMenu.${name}'`,
    icon: "'mox_icons_cash_to_collect'",
    click: `function(){$root.step('${result}')};`,
  });

/** Returns an entry that calls somebody who may accept a lower payment. The call contains the ids of the stops. */
function contactEntry(name: string, contactType: string) {
  // This is undefined if there is no contact of the type. The caption and subCaption therefore
  // check it before they read a name or number, and enable switches the entry off.
  const contact = `$root.getContactForType('${contactType}')[0]`;
  // The JSON text stops before the value of dataIds, because the ids are known only when the
  // expression runs. attr then appends them and closes both objects: ids 1 and 2 give an ending of
  // "dataIds": [1,2]}}. The text stands between single quotes there, so contactType must not
  // contain one.
  const parameters = `{"result": "startPhoneCall", "resultAddInfo": {"status": "CALL", "level": "tra", "contactType": "${contactType}", "dataIds": `;
  return entry({
    caption: `$root.i18nTranslate('jobPayment.paymentConsultationList.${name}') + ' ' + (${contact} ? $root.concatWithSpace(${contact}.Name1, ${contact}.Name2, ${contact}.Name3) : '')`,
    subCaption: `${contact} ? ${contact}.PhoneNo : ''`,
    click: '$root.step',
    attr: `{'data-mox-params': '${parameters}' + JSON.stringify($root.groupage.data().transaction().getIds()) + '}}'}`,
    enable: `$root.getContactForType('${contactType}').length > 0`,
    icon: "'mox_icons_phone'",
  });
}

/**
 * Both resetting and confirming need a signature, so they share the same condition.
 */
const signatureEntry = (result: string, icon: string) =>
  footerEntry({ enable: '$root.signatureLength() > 0', click: step(result), icon: `'${icon}'` });

/**
 * The checks stop at the first true one, so viewAllowNext is not asked if there is no payment to
 * edit or if checkEPayment holds. In the latter case the button leads to 'ePayment' instead of
 * 'next' and changes its icon.
 */
const payEntry = () => ({
  ...okEntry('!$root.payment.getEditPayment() || $root.checkEPayment() || $root.viewAllowNext($element)'),
  click: "function(){ $root.step($root.checkEPayment() ? 'ePayment' : 'next')}",
  icon: "$root.checkEPayment() ? 'mox_icons_unload_data' : 'mox_icons_ok'",
});

/** Settings for money that the driver collects. */
export const jobPayment = () => ({
  editPayment: false,
  reeditPaymentAllowed: 'true',
  editOnlyExactValueAllowed: true,
  ...off('chooseMethod', 'chooseMethodAsMenu'),
  chooseMethodMenu: menu("'jobPayment.title'", [
    methodEntry('CASH', 'menuCash', 'mox_icons_cash_to_collect'),
    methodEntry('CHEQUE', 'menuCheque', 'mox_icons_signature_on_document'),
    methodEntry('E_PAYMENT', 'menuEPayment', 'mox_icons_unload_data'),
  ]),
  confirmDeviantPayment: false,
  generateSinglePositions: 'false',
  useRecType: "['CASH_ON_DELIVERY', 'CARRIAGE_FORWARD', 'CUSTOMS_DUTY']",
  editRecType: "['CASH_ON_DELIVERY']",
  prefilledTotal: false,
  paymentMethods: "['CASH', 'CHEQUE']",
  defaultMethod: "'CASH'",
  editReceiptNo: 'false',
  useImmediatePayment: 'false',
  signerType: "'employee'",
  conditionCallConsultationList: isTooLittle,
  conditionInitTotalPreset: plannedTotal,
  conditionInitTotalEdit: enteredTotal,
  paymentMenu: menu("'jobPayment.title'", [menuEntry('agreement', 'AGREEMENT'), menuEntry('cash', 'CASH')]),
  paymentConsultationList: menu("'jobPayment.title'", [
    contactEntry('fieldSales', 'fieldSale'),
    contactEntry('telesales', 'telesales'),
    entry({
      caption: "'jobPayment.paymentConsultationList.miscellaneous'",
      ...stepTo('searchContacts', { status: 'CALL', level: 'tra', contactType: 'miscellaneous' }),
      enable: '$root.groupage.getContacts().length > 0',
      icon: "'mox_icons_phone'",
    }),
  ]),
  footerEntriesPaymentMenu: footer(backEntry()),
  footerEntriesPaymentSignature: footer(
    emptyEntry(),
    signatureEntry('resetSignature', 'mox_icons_signature'),
    cancelEntry(),
    signatureEntry('next', 'mox_icons_ok'),
  ),
  footerEntriesPaymentEdit: footer(backEntry(), emptyEntry(), cancelEntry(), okEntry()),
  footerEntriesPaymentConsultationList: footer(backEntry()),
  footerEntriesPaymentSearchContact: footer(backEntry()),
  footerEntries: footer(emptyEntry(), emptyEntry(), cancelEntry(), payEntry()),
  ePayment: {
    requestObject: cardPayment,
    closeBatchRequestObjectForTourEnd: closeBatch,
    timeOut: 0,
    requestSuccsess: isPaid,
    dateTimeFromResponse: 'new Date()',
    receiptNoFromResponse: receiptNo,
    footerEntriesWait: footer(),
  },
});
