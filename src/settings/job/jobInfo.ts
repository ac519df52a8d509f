import { cargoPacking, homeDelivery, perCheckpoint } from '../forms/checkpoints';
import { confirmFooter, okButton } from '../forms/footer';
import { on } from '../forms/values';

/** All about one consignment. */
export const jobInfo = () => ({
  showImportantNotes: 'exists',
  ...on('showJobData', 'showJobPosInfo'),
  showJobMonitoringGoods: false,
  showJobDangerousGoods: true,
  jobDangerousGoodsTemplate: 'masterData/templates/jobInfo/jobDangerousGoods',
  jobAdditionalTextTemplate: 'masterData/templates/jobInfo/jobAdditionalTextTemplate',
  ...on('showPackingData', 'showUnitData'),
  showUnitDataAsTable: false,
  ...on('showPositionInfoAsTable', 'showJobDataAsTable'),
  viewSettingsAdditionalText: [],
});

/** @param prefilled a text, not a switch: "true" shows what is stored, "false" 0, "empty" nothing */
const column = (visible: boolean, prefilled: string, width = '10%') => ({
  visible,
  prefilled,
  style: `{'width' : '${width}'}`,
});

const EARLY_STOPS = [
  'GROUPAGE_SERVICE_DELIVERY',
  'GROUPAGE_SERVICE_PICKUP',
  'CARGO_PRECARRIER_LOAD',
  'CARGO_PRECARRIER_UNLOAD',
] as const;
const HUBS = [
  'CARGO_CARRIER_LOAD_HUB',
  'CARGO_CARRIER_UNLOAD_HUB',
  'INVENTORY_HUB',
  'CROSS_DOCKING_HUB',
] as const;
const EMPTIES = ['GROUPAGE_SERVICE_PICKUP_EMPTIES', 'GROUPAGE_SERVICE_DELIVERY_EMPTIES'] as const;
const DEPOT = ['GROUPAGE_SERVICE_LOAD', 'GROUPAGE_SERVICE_UNLOAD'] as const;
const CARRIER = ['CARGO_CARRIER_LOAD', 'CARGO_CARRIER_UNLOAD'] as const;

/** The line items of a consignment, as a table to fill in. */
export const jobPositionInfo = () =>
  perCheckpoint(
    [...EARLY_STOPS, ...DEPOT, ...CARRIER, ...EMPTIES, ...homeDelivery, 'SERVICE', ...HUBS, ...cargoPacking],
    () => ({
      jobPositionInfoTemplate: 'masterData/templates/jobPositionInfo/jobPositionInfoEdit',
      content: { visible: true, style: "{'width' : '10%'}" },
      colli: column(false, 'true', '5%'),
      length: column(false, 'true'),
      width: column(false, 'true'),
      height: column(false, 'true'),
      cargoWeight: column(true, 'true'),
      weight: column(true, 'false'),
      loadingMeter: column(false, 'true', '5%'),
      footerEntries: confirmFooter(),
    }),
  );

/** What else is to be told about a consignment. */
export const additionalJobInfos = () => ({
  footerBtn4: {
    ...okButton('viewAllowNext($element)'),
    attr: '',
    caption: '',
    subCaption: '',
    entryStyle: "'oneColumn'",
    style: '',
    visible: 'true',
  },
  ...perCheckpoint([...EARLY_STOPS, ...EMPTIES, ...DEPOT, ...CARRIER, ...homeDelivery, 'SERVICE'], () => ({
    dispatcher: [] as unknown[],
    status: 'AJI',
    prefilledDate: true,
    prefilledTime: false,
  })),
});

/** The check of a swap body or trailer. */
export const loadingUnitCheck = () =>
  perCheckpoint(
    [...EARLY_STOPS, ...CARRIER, ...EMPTIES, ...DEPOT, ...homeDelivery, ...HUBS, ...cargoPacking],
    () => ({ lockDevice: false, statusValue: '', tourState: '-1' }),
  );
