import { backEntry, cancelEntry, emptyEntry, footer, okEntry } from '../builders/footer';

/** Returns the first stop at the address of the scanned key, or false. */
const stopOfKey = `function(){
  var id = self.checkedBarcode().output.id;
  return self.groupage.data().transaction().filter(function(stop) {
    return stop.target.address.id === id;
  })[0] || false;
}()`;

/** Settings for the keys to customers' doors. */
export const keyManagement = () => ({
  barcodeCheck: stopOfKey,
  view: { footerEntries: footer(backEntry(), emptyEntry(), cancelEntry(), okEntry()) },
  checkSourceAndDestination: false,
});
