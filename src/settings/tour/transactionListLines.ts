export const LISTED_CHECKPOINTS =
  'NEUTRAL, GROUPAGE_SERVICE_DELIVERY, GROUPAGE_SERVICE_PICKUP, CARGO_PRECARRIER_LOAD, CARGO_PRECARRIER_UNLOAD, CARGO_CARRIER_LOAD, CARGO_CARRIER_UNLOAD, SERVICE, GROUPAGE_SERVICE_PICKUP_EMPTIES, GROUPAGE_SERVICE_DELIVERY_EMPTIES, GROUPAGE_SERVICE_HD_DELIVERY, GROUPAGE_SERVICE_HD_PICKUP, GROUPAGE_SERVICE_HD_PICKUP_RETURNS';

/** A line of a row: a text, and the values of its placeholders. */
const line = (i18n = '', options = '') => ({ i18n, 'i18n-options': options });

const stopLine = (i18n = '', css = '') => ({ ...line(i18n), css });

/** The row of a tour. */
export const tourLines = () => ({
  processLine1: line("'transactionList.refIdLabel'", '{ no: $root.getLabel($data.target)}'),
  processLine2: line("'(' + $root.countItemsByOrderState($data, 'tra', 1090).length + ' /'"),
  processLine3: line("$data.tra().length + ')'"),
  processLine4: line("'\\n'"),
  processLine5: line(),
});

export const transactionListLines = () => ({
  ...tourLines(),
  transactionLine1: stopLine(
    '$root.concatWithSpace(target.address.name1, target.address.name2, target.address.name3)',
    "'mox-text-bold'",
  ),
  transactionLine2: stopLine('$root.concatWithSpace(target.address.street, target.address.streetNumber)'),
  transactionLine3: stopLine(
    '$root.concatWithSpace(target.address.country, target.address.postcode, target.address.city)',
  ),
  transactionLine4: stopLine(),
  transactionLine5: stopLine(),
  transactionLine6: stopLine(),
  transactionSubLine1: line('$root.add($data, function (item) { return item.job().length; })'),
  transactionShortSign: line("'checkpoint.short.' + $data.firstItem.checkpoint"),
});
