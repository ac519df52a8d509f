/** A line of a row: a text, and the values that it names. */
const line = (i18n = '', options = '') => ({ i18n, 'i18n-options': options });

const stopLine = (i18n = '', css = '') => ({ ...line(i18n), css });

export const transactionListLines = () => ({
  processLine1: line("'transactionList.refIdLabel'", '{ no: $root.getLabel($data.target)}'),
  processLine2: line("'(' + $root.countItemsByOrderState($data, 'tra', 1090).length + ' /'"),
  processLine3: line("$data.tra().length + ')'"),
  processLine4: line("'\\n'"),
  processLine5: line(),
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
