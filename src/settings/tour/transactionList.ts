import { perCheckpoint, tourStopsAndService } from '../builders/checkpoints';
import { menu } from '../builders/menu';
import { orderStateIcons } from '../builders/orderStates';
import { stopOrder } from '../builders/sortCriterias';
import { noList, noText, off, on } from '../builders/values';
import { transactionListFooters } from './transactionListFooters';
import { checkpointIcons, stopIcons, stopStateIcons, tourStateIcons } from './transactionListIcons';
import { LISTED_CHECKPOINTS, transactionListLines } from './transactionListLines';

const stops = () =>
  perCheckpoint(
    tourStopsAndService,
    () => ({
      actionForFirstJobScan: "'viewJobStatusMenu'",
      actionForFirstUnitScan: "'setStatus'",
      enableReworking: false,
      showImportantNotesDialog: 'yes',
      clickTransaction: "'showMultiSelectTraMenu'",
      forceStoppOrder: { enable: false, orderState: 1060 },
      maxOrderState4Clicking: 1090,
      iconListOrderStates: stopStateIcons(),
      offsetForManuallySorting: 0,
      ...noList('checkForUnprocessedTransactionsBySelection', 'viewSettingsAdditionalText'),
      ...noText('headerFontColor', 'headerBackgroundColor'),
      ...noText('headerFontColorActive', 'headerBackgroundColorActive'),
    }),
    {
      GROUPAGE_SERVICE_DELIVERY: { enableReworking: true, maxOrderState4Clicking: 1060 },
      GROUPAGE_SERVICE_PICKUP: { enableReworking: true, actionForFirstJobScan: "'setStatus'" },
      CARGO_PRECARRIER_LOAD: { enableReworking: true, actionForFirstJobScan: "'setStatus'" },
      CARGO_PRECARRIER_UNLOAD: { enableReworking: true, maxOrderState4Clicking: 1060 },
      GROUPAGE_SERVICE_PICKUP_EMPTIES: { enableReworking: true },
      GROUPAGE_SERVICE_DELIVERY_EMPTIES: { enableReworking: true },
    },
  );

/** Settings for the list of the stops of a tour. */
export const transactionList = () => ({
  transactionListProcessMenu: menu("'driverPause.title'", []),
  transactionListMenu: menu("'transactionList.title'", []),
  ...transactionListFooters(),
  iconListOrderStatesProcess: tourStateIcons(),
  useCheckpointIcons: false,
  checkpointIcons: checkpointIcons(),
  iconList: stopIcons(),
  iconListProcess: orderStateIcons(),
  transactionListHeaderStyle: "{'animation': '', 'color': '', 'backgroundColor': ''}",
  // The name of a text, without the quotes of an expression.
  dialogTitle: 'transactionList.title',
  showProcessInList: true,
  ...off('showCheckpoint', 'showLoadingUnits'),
  ...noText('categoryForRow', 'loadingUnitsStyle', 'actionForUnknownBarocode'),
  processMenu: 'false',
  processMenuLockedCondition:
    'showMenu && (item.currentStatus.orderState < 1030 || item.currentStatus.orderState === 1090)',
  ...noText('switchExtendedRule', 'dataSubscriptionRule', 'invisibleFilter', 'setHideCondition'),
  manualSortRule: 'true',
  enableTraEntries: 'true',
  useCustomBarcodeDataDefinition: 'false',
  ...noList('allowedUnitBarcodeTypes', 'allowedMasterBarcodeTypes', 'allowedJobBarcodeTypes'),
  ...noList('allowedTransactionBarcodeTypes', 'followClickScanWorkflow'),
  singleProcessingByScan: "'jobEditScan'",
  sharedProcessingByScan: "'jobEditShared'",
  minTourStateForProcessing: 100,
  maxTourStateForProcessing: 199,
  maxOrderStateForAggregate: 0,
  ...off('enterNextStopAutomatic', 'askTourStart', 'sharedProcessing', 'useSharedProcessing'),
  ...on('collectiveProcessing', 'setArrivalTimeByScan', 'setArrivalTimeByClick', 'extendProcess'),
  ...off('callDangerousGoodsAdvice', 'requestDataInsideList'),
  hideRefusedTransactions: 2,
  hideDoneTransactions: { initialState: false, rememberState: false, age: 0, orderStateKeepVisible: '' },
  checkpoints: LISTED_CHECKPOINTS,
  resortTimerInterval: 0,
  sortTransactionsByScan: {
    enable: 'false',
    sortingSequence: 'sequentially',
    ...noText('masterBarcode', 'setProcessStatusUsingMasterBarcode'),
    ...off('useListView', 'enableDragAndDrop'),
    filterCheckpoints: ['GROUPAGE_SERVICE_DELIVERY'],
    tourState: -1,
    nextStep: 'finish',
  },
  sortCriterias: stopOrder(),
  ...stops(),
  list: transactionListLines(),
});
