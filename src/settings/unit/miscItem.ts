import { allBut, perCheckpoint } from '../builders/checkpoints';

const ownBranch = `{
  branchFilter: [self.registration.branch()],
  includeDeleted: false,
  includeInactive: false,
  typeFilter: [],
  withLastRequestTime: true
}`;

/** Settings for the miscellaneous items of a branch. */
export const miscItem = () =>
  perCheckpoint(
    allBut(
      'GROUPAGE_SERVICE_LOAD',
      'GROUPAGE_SERVICE_UNLOAD',
      'CROSS_DOCKING_HUB',
      'SERVICE',
      'DOCUMENTATION',
    ),
    () => ({
      useTimerUpdate: false,
      timerFormat: '%dh %02.2dm',
      generateDataDirect: false,
      dataRequest: {
        requestBaseData: false,
        useDataUpdateIntervall: 0,
        filterDataRequest: ownBranch,
        deleteDataBeforeRequest: '',
      },
      miscItemSetStatus: { followStatus: '' },
    }),
  );
