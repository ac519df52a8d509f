import { noText } from './values';

const ADDRESS_TYPES = "['DEPOT', 'SUPPLIER', 'INVENTORYRETURNADDRESS', 'INVENTORY_HUB', 'CUSTOMER']";

/** Settings for items that are created after an unknown scan: their labels, and the source of their addresses. */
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
