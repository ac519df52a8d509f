import { off } from './values';

/** States of items that the back-end leaves out of its answer. */
export const settledStates = () => ['REROUTED', 'DELETED', 'TO_BE_DELETED', 'DONE'];

/** Settings for searching the back-end for a label. `level` is the lowest level of the answer. */
export const groupageSearch = (level: 'job' | 'uni', bitMask = settledStates()) => ({
  searchFilter: { comObj: 'none', bitMask, valueTypes: ['ZEL3_REFID_LABEL', 'REFID_LABEL'] },
  outputFilter: { level, bitMask, ignoreOutputFilterForSearchData: false },
});

/** Settings for the tours that order management offers for loading. */
export const preloadOptions = () => ({
  planningDate: 'unset',
  ...off('ignoreEmptyProcessesForPreload', 'includeClosed', 'onlyPreloadDispatchedData'),
  ...off('onlyPreloadFirstProcess', 'useProcessPlanningDateForPreload', 'useTaskPlanningDateForPreload'),
  ...off('useTourTransferActiveFlagForPreload', 'useTransferActiveFlagForPreload'),
});
