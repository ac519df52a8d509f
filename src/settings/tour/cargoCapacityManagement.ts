/*
 * Supplies the settings for reporting measured cargo capacity. The status gets the formatted value
 * and a copy of the photo list, so adding or removing photos later does not alter the status;
 * without photos it gets an empty list.
 */
import { emptyEntry, footer, okEntry } from '../builders/footer';
import { noText } from '../builders/values';

/** Adds the measured value and its photos to the status. */
const measuredStatus = `function(){
  var photos = self.image.nextElement();
  item.currentStatus.storingPosition = self.payment.formatPayment(self.viewMeasuredValue());
  item.currentStatus.image = photos ? photos.images().slice() : [];
}()`;

export const cargoCapacityManagement = () => ({
  processIdLabel: "'$DEVICEID$$TIME$$DATE$'",
  ...noText('status', 'callParamsForProcessStatus'),
  enrichProStatus: measuredStatus,
  footerEntries: footer(emptyEntry(), emptyEntry(), emptyEntry(), okEntry()),
});
