import { off } from './values';

/** Names of states; items that are in one of them are left out of an answer. */
export const settledStates = () => ['REROUTED', 'DELETED', 'TO_BE_DELETED', 'DONE'];

/** How the back-end is searched for the data of a label, and down to which level it answers. */
export const groupageSearch = (level: 'job' | 'uni', bitMask = settledStates()) => ({
  searchFilter: { comObj: 'none', bitMask, valueTypes: ['ZEL3_REFID_LABEL', 'REFID_LABEL'] },
  outputFilter: { level, bitMask, ignoreOutputFilterForSearchData: false },
});

/** Which tours order management offers for loading. */
export const preloadOptions = () => ({
  planningDate: 'unset',
  ...off('ignoreEmptyProcessesForPreload', 'includeClosed', 'onlyPreloadDispatchedData'),
  ...off('onlyPreloadFirstProcess', 'useProcessPlanningDateForPreload', 'useTaskPlanningDateForPreload'),
  ...off('useTourTransferActiveFlagForPreload', 'useTransferActiveFlagForPreload'),
});
