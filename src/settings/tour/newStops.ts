/*
 * Supplies the settings for entering new addresses and new orders on a tour. Both exports draw on
 * the same address fields, search options and footer, so a change to one of these helpers affects
 * both dialogs. The helpers are functions and return new objects, which lets `addressNew` extend
 * the search options without touching those of `transactionNew`.
 */
import { allBut, perCheckpoint, tourStopsAndService } from '../builders/checkpoints';
import { quoted, stepTo } from '../builders/clicks';
import { backEntry, dataConfirmFooter, footer, footerEntry } from '../builders/footer';
import { settledStates } from '../builders/groupageRequests';
import { entry } from '../builders/menu';
import { off } from '../builders/values';

/**
 * The job, transaction and process of a new order all use this one label pattern.
 */
const [DATA_LABEL, MANDATORY] = ["'$DEVICEID$$TIME$$DATE$'", 'mandatory'];

/**
 * `split` turns the text into a list of 17 country codes, so the codes must stay separated by
 * exactly one space.
 */
const addressFields = () => ({
  editCustomerNo: MANDATORY,
  editName: MANDATORY,
  editStreet: MANDATORY,
  editStreetNr: MANDATORY,
  editPostCode: MANDATORY,
  editLocation: MANDATORY,
  editCountryCode: MANDATORY,
  countryCode: 'de en cs it fr sk hu ro sr pl bg es ru nl sl tr sv'.split(' '),
  showButtonsResetAndSearch: false,
});

const search = () => ({
  ...off('useSearchOptions', 'searchRadiusFirst'),
  searchTypes: ['ADDRESS_FILTER_EXACT', 'RADIUS_SEARCH', 'ADDRESS_FILTER_LIKE'],
  maxResults: 30,
  radius: 2000, // metres
});

/** Returns a footer. Its first button asks the back-end for the address of the present position. */
function positionFooter() {
  // Drops the first entry of the standard footer, whose place the new button takes.
  const [, ...others] = dataConfirmFooter();
  // The button can be used only while the state of the geolocation is 0.
  const ask = footerEntry({
    enable: '$root.geoLocation.state() === 0',
    icon: "'mox_icons_gps'",
    ...stepTo('getAddressFromServer'),
  });
  // The new button has to come first, so that the other buttons keep their positions.
  return [ask, ...others];
}

export const addressNew = () =>
  perCheckpoint(allBut('DOCUMENTATION'), () => ({
    ...addressFields(),
    presetCustomerNo: '0',
    searchOptions: { ...search(), addJobAddressToSearchList: false },
    menu: { footerEntries: positionFooter() },
  }));

/**
 * `result` is both the step and a part of the caption key: 'template' gives
 * 'transactionNewView.templateTask', while 'freeTask' stays 'transactionNewView.freeTask' and gets
 * no second 'Task'. Without `enable` the spread adds nothing, so `entry` receives no such key
 * instead of an undefined one.
 */
const templateEntry = (result: string, icon: string, enable?: string) =>
  entry({
    caption: `'transactionNewView.${result === 'freeTask' ? result : `${result}Task`}'`,
    icon,
    click: `function(data,event){$root.step(${quoted(result)})}`,
    ...(enable && { enable }),
  });

/**
 * The reduced template needs a connection, and the free task a lowest order state of at least
 * 1030: 1029 disables it, 1030 enables it. `createCheckpointList` is one text with commas, not an
 * array, and it contains the default checkpoint.
 */
export const transactionNew = () => ({
  registrationMethod: 'freeTask',
  orderTemplatesMenu: [
    templateEntry('template', "'mox_icons_displaylist'"),
    templateEntry(
      'reducedTemplate',
      "'mox_icons_displaylist'",
      "$root.network.connectionState() === 'connected'",
    ),
    templateEntry(
      'freeTask',
      "'mox_icons_newentry'",
      '$root.groupage.data().process().minOrderState() >= 1030',
    ),
  ],
  orderTemplatesDelayInMinutes: [],
  orderTemplatesFooter: footer(backEntry()),
  ...off('useAddressGroupList', 'chooseAddressFromList', 'chooseDispatcherFromList'),
  useOnlyRepOrderTemplates: false,
  useComObjFromTemplate: true,
  showAddressView: true,
  requestByTransactionIdLabel: false,
  bitMaskForPreload: settledStates(),
  labelForRequest: "'$LABEL$'",
  buildTransactionByQRBarcode: false,
  mappingQRBarcode: '',
  editAllowed: true,
  createCheckpointList: 'GROUPAGE_SERVICE_DELIVERY, GROUPAGE_SERVICE_PICKUP',
  defaultCheckpoint: 'GROUPAGE_SERVICE_PICKUP',
  presetCustomerNo: 'unknown',
  jobIdLabel: DATA_LABEL,
  transactionIdLabel: DATA_LABEL,
  processIdLabel: DATA_LABEL,
  registerNewJob: true,
  ...off('registerNewProcess', 'deleteDataOnAbort', 'stayInDialogIfAbort'),
  ...addressFields(),
  editRefIdLabel: 'no',
  ...off('fillPlanningDate', 'fillAppointment'),
  searchOptions: search(),
  showTypeOfOrder: true,
  footerEntries: positionFooter(),
  ...perCheckpoint(tourStopsAndService, () => ({ processingWorkflow: '' })),
});
