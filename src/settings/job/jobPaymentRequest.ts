/*
 * Holds expressions as text that are evaluated later: the payment request against self, the
 * readers of the answer against a variable named response. The return link is inserted as a quoted
 * literal when the module loads.
 */
import { quoted } from '../builders/clicks';
import { deployment } from '../deployment';

/** The requests to a payment terminal, and expressions that read its answers. */

const returnUrl = quoted(deployment.returnLink);

/**
 * Only the first job counts. At a loading checkpoint the dispatcher pays, otherwise the addressee,
 * and variableSymbol follows the same choice. Without a job or a payer with an id, the result is
 * null.
 */
export const cardPayment = `function(){
  var data = self.groupage.data();
  var job = data.job()[0];
  if (!job) return null;
  var target = job.target;
  var isLoading = self.groupage.isLoadingCheckpoint(job.checkpoint);
  var customer = isLoading ? target.dispatcher : target.addressee;
  if (!customer || !customer.id) return null;
  var stop = data.transaction()[0].target.address;
  var reference = function(type){ return target.getCustomerRefId(type)[0] || ''; };
  return {
    type: 'doCardPayTransaction',
    data: {
      returnUrl: ${returnUrl},
      wbNo: target.refIdLabel,
      orderCodeId: reference('SENDER_SHIPMENTNO'),
      driverCode: self.registration.driverId(),
      amount: self.payment.getEditPaymentValue(),
      currency: self.payment.getEditPayment()[1].currency(),
      variableSymbol: reference(isLoading ? 'CUSTOMNO' : 'CONSIGNEE_SHIPMENTNO'),
      customerAddress: {
        name: customer.name1,
        address: customer.street,
        address2: customer.domicile,
        city: customer.city,
        country: customer.country,
        contactEmail: stop.email,
        contactPhone: stop.phoneNo
      }
    }
  };
}()`;

export const closeBatch = `{type: 'closeBatch', returnUrl: ${returnUrl}}`;

/**
 * Each level is checked before the next is read, so a missing answer ends the chain early.
 */
const terminalTransaction =
  'response && response.data && response.data.transactionData && response.data.transactionData.terminalTransactionId';

/**
 * The parentheses let !! cover the whole chain. An id without success === true is not enough.
 */
export const isPaid = `!!(${terminalTransaction}) && response.data.success === true`;
export const receiptNo = `${terminalTransaction} || null`;
