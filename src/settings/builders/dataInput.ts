import { confirmFooter } from './footer';
import { noList } from './values';

const LABEL = '$LABEL$';

/** Settings for the page on which the driver types labels that cannot be scanned. */
export const dataInput = () => ({
  footerEntries: confirmFooter(),
  inputType: 'text',
  ...noList('allowedUnitBarcodeTypes', 'allowedMasterBarcodeTypes', 'allowedJobBarcodeTypes'),
  subLevelDataDefinition: '',
  unitIdLabel: LABEL,
  masterIdLabel: LABEL,
  jobIdLabel: LABEL,
  subLevelIdLabel: LABEL,
  transactionIdLabel: LABEL,
  processIdLabel: LABEL,
  searchOption: true,
  minInputCounterForSearch: 4,
});
