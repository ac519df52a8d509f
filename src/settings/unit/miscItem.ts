import { cargoPacking, homeDelivery, perCheckpoint } from '../forms/checkpoints';

const CHECKPOINTS = [
  'INVENTORY_HUB',
  'CARGO_CARRIER_LOAD',
  'CARGO_CARRIER_UNLOAD',
  'NEUTRAL',
  'GROUPAGE_SERVICE_DELIVERY',
  'GROUPAGE_SERVICE_PICKUP',
  'CARGO_PRECARRIER_LOAD',
  'CARGO_PRECARRIER_UNLOAD',
  ...homeDelivery,
  'CARGO_CARRIER_LOAD_HUB',
  'CARGO_CARRIER_UNLOAD_HUB',
  'GROUPAGE_SERVICE_PICKUP_EMPTIES',
  'GROUPAGE_SERVICE_DELIVERY_EMPTIES',
  ...cargoPacking,
] as const;

const ownBranch = `{
  branchFilter: [self.registration.branch()],
  includeDeleted: false,
  includeInactive: false,
  typeFilter: [],
  withLastRequestTime: true
}`;

/** Equipment of a branch that is no loading unit. */
export const miscItem = () =>
  perCheckpoint(CHECKPOINTS, () => ({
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
  }));
