import { allBut, perCheckpoint, tourStopsAndService } from '../builders/checkpoints';
import { confirmFooter, okButton } from '../builders/footer';
import { on } from '../builders/values';

/** Settings of the page with all data of a consignment. */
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

/** @param prefilled "true" shows the stored value, "false" shows 0, and "empty" shows nothing */
const column = (visible: boolean, prefilled: string, width = '10%') => ({
  visible,
  prefilled,
  style: `{'width' : '${width}'}`,
});

/** Settings for the line items of a consignment, which the driver fills in as a table. */
export const jobPositionInfo = () =>
  perCheckpoint(allBut('DOCUMENTATION', 'NEUTRAL'), () => ({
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
  }));

/** Settings for additional information about a consignment. */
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
  ...perCheckpoint(tourStopsAndService, () => ({
    dispatcher: [] as unknown[],
    status: 'AJI',
    prefilledDate: true,
    prefilledTime: false,
  })),
});

/** Settings for the check of a swap body or trailer. */
export const loadingUnitCheck = () =>
  perCheckpoint(allBut('SERVICE', 'DOCUMENTATION', 'NEUTRAL'), () => ({
    lockDevice: false,
    statusValue: '',
    tourState: '-1',
  }));
