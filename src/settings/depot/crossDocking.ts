/*
 * Builds the settings for two ways of handling goods at depot checkpoints, each as a function
 * given to `perCheckpoint` that returns the block for a checkpoint. Many values are texts of
 * expressions: `'false'` is such a text while a bare `false` is a boolean, and `"'none'"` needs
 * its inner quotes to yield a text when evaluated. Keep the kind of a value when changing it.
 */
import { depotCheckpoints, perCheckpoint } from '../builders/checkpoints';
import { confirmFooter } from '../builders/footer';
import { groupageSearch, preloadOptions } from '../builders/groupageRequests';
import { itemRegistration } from '../builders/itemRegistration';
import { menu } from '../builders/menu';
import { noList, noText, off, on } from '../builders/values';

/**
 * An object written as text, like the other expressions. `crossDocking` uses it after processing,
 * `onlineScan` also before a request, so a change here affects three settings.
 */
const DELETE_OF_CHECKPOINT = "{delete: 'checkpoint', done: false}";

/**
 * Being a function, it gives a new object per call, so changing one result leaves others
 * untouched.
 */
const adHoc = () => ({
  collectiv: 0,
  requestMode: "'none'",
  askBefore: 'false',
  dataMessage: '',
  alwaysClearDataForShowModeActive: false,
});

function search() {
  // Only the two filters are taken over here, whereas `onlineScan` spreads the whole result of
  // `groupageSearch`.
  const { searchFilter, outputFilter } = groupageSearch('job');
  // `allProcessWithSameRefIdLabel` comes after the spread, so it is false whatever the builder
  // returned for it.
  return {
    adHoc: adHoc(),
    searchFilter,
    outputFilter: { ...outputFilter, allProcessWithSameRefIdLabel: false },
  };
}

/** Settings for goods that arrive with one tour and leave with another. */
export const crossDocking = () =>
  perCheckpoint(depotCheckpoints, () => ({
    copyDataFromCheckpoint: {
      checkpoint: '',
      copyItemCondition: 'true',
      copyCurrentToTargetStatus: '',
    },
    ...off('setComIdActive', 'unregisterTourNoAfterProcess', 'unregisterEmployeeAfterProcess'),
    ...off('unregisterVehicleAfterProcess', 'unregisterBranchAfterProcess'),
    unregisterSubcontractorAfterProcess: false,
    setDataRequest: 'false',
    interface: 'OrderData',
    interfaceComObj: 'DeviceComObj',
    preloadOptions: preloadOptions(),
    deleteDataAfterProcessing: DELETE_OF_CHECKPOINT,
    // These are texts here, but numbers in other modules.
    tourStateBegin: '-1',
    tourState: '-1',
    followWorkflow: [],
    allowRegisterNewItem: false,
    getGroupageService: search(),
    registration: { ...itemRegistration(), registeringUnitToSpecialPlace: false },
  }));

/** Settings for scans that the back-end answers at once. */
export const onlineScan = () =>
  perCheckpoint(depotCheckpoints, () => ({
    ...noList('allowedUnitBarcodeTypes', 'allowedMasterBarcodeTypes', 'allowedJobBarcodeTypes'),
    captureRelation: false,
    ...noText('defaultUnitStatus', 'defaultJobStatus'),
    ...on('scanBeamAlwaysOn', 'showMessageInDialog'),
    interface: 'OrderData',
    interfaceComObj: 'DeviceComObj',
    deleteDataBeforeRequest: DELETE_OF_CHECKPOINT,
    deleteDataAfterProcessing: DELETE_OF_CHECKPOINT,
    followWorkflow: [],
    dialog: {
      inputType: 'text',
      footerEntries: confirmFooter(),
      unitStatus: menu("'onlineScan.title'", []),
      jobStatus: menu("'onlineScan.title'", []),
    },
    getGroupageService: { noAcknowledgeStatus: true, ...groupageSearch('uni') },
  }));
