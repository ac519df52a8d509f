import { noText } from './values';

const ADDRESS_TYPES = "['DEPOT', 'SUPPLIER', 'INVENTORYRETURNADDRESS', 'INVENTORY_HUB', 'CUSTOMER']";

/** What a scan that the data do not know becomes: its labels, and where the addresses come from. */
export const itemRegistration = () => ({
  allowAddNewData: "{ register: 'add', text: ''}",
  ...noText('newUnitIdLabel', 'newUnitZel3RefIdLabel'),
  unitType: 'NVE',
  registerNewJobMode: 'existing',
  newJobIdLabel: "'$LABEL$'",
  newJobAddresseeId: '',
  newJobAddresseeSource: "'none'",
  newJobAddresseeAddressTypes: ADDRESS_TYPES,
  newJobDispatcherId: '',
  newJobDispatcherSource: "'none'",
  newJobDispatcherAddressTypes: ADDRESS_TYPES,
  registerNewTransactionMode: 'existing',
  newTransactionIdLabel: "'$LABEL$'",
  newTransactionAddressId: '',
  newTransactionAddressSource: "'none'",
  newTransactionAddressAddressTypes: ADDRESS_TYPES,
  registerNewProcessMode: 'existing',
  newProcessIdLabel: "'$DEVICEID$$DATE$'",
  setPlanningDate: true,
});
