/*
 * Builds a menu that starts the work on deliveries, pickups and empties and then ends or aborts
 * all of it together. An entry for a checkpoint is enabled only if the checkpoint has jobs. The
 * order state 1090 is the limit in two expressions: it turns the icon of a checkpoint green and it
 * enables the entry for ending. At a lowest state of 1089 the end stays disabled, at 1090 it is
 * possible; aborting has no such condition.
 */
import { perCheckpoint, tourStopsAndService } from '../builders/checkpoints';
import { stepTo } from '../builders/clicks';
import { footer } from '../builders/footer';
import { entry, menu } from '../builders/menu';
import { on } from '../builders/values';

export const taskInfoText = () => ({ menus: {} });

/** Returns the entry of a checkpoint. Its icon is green if there are consignments and all of them are done. */
const checkpointEntry = (name: string, checkpoint: string, icon: string) =>
  entry({
    caption: `'processingMenuShared.${name}'`,
    ...stepTo('startJobEditScan', { checkpoint }),
    enable: `$root.getIdsForLevelAndCheckpoint('job', '${checkpoint}' ).length > 0`,
    icon: `{'mox_icons_${icon}': true, 'mox-green': $root.getJobsForCheckpoint("${checkpoint}").length > 0 && $root.groupage.data().job().minOrderStateForCheckpoint("${checkpoint}") >= 1090}`,
  });

/**
 * `result` is used twice, for the step and inside `attr`, and both must name the same step. For
 * aborting, the inner text is `{"result":  "startAbortProcessing"  }`. As `result` stands within
 * two kinds of quotes there, it must contain neither. `enable` is an expression, so its default is
 * the text `'true'`.
 */
const closingEntry = (name: string, result: string, icon: string, enable = 'true') =>
  entry({
    caption: `'processingMenuShared.${name}'`,
    ...stepTo(result),
    // Configurations contain this text with exactly these blanks.
    attr: `{'data-mox-params': '{"result":  "${result}"  }'}`,
    enable,
    icon: `'mox_icons_${icon}'`,
  });

/** Settings for stops at which deliveries, pickups and empties are done together, in one processing. */
export const processingShared = () => ({
  menus: {},
  checkConditionCallSignature: '',
  reloadAllTransactionWithMatchRule: true,
  closeByPauseSubProcessing: false,
  ...on('collectiveSignature', 'showSignatureSummary'),
  autoCloseStatus: '',
  followWorkflow: [],
  editJobData: { enable: false, ...on('reeditJobData', 'collectiveRemark') },
  processingMenuShared: menu(
    "'processingMenuShared.title'",
    [
      checkpointEntry('delivery', 'GROUPAGE_SERVICE_DELIVERY', 'tour_unloading'),
      checkpointEntry('pickup', 'GROUPAGE_SERVICE_PICKUP', 'tour_loading'),
      checkpointEntry('empties', 'GROUPAGE_SERVICE_PICKUP_EMPTIES', 'loading_aids'),
      closingEntry('abortProcessing', 'startAbortProcessing', 'cancel'),
      closingEntry(
        'endProcessing',
        'startEndProcessing',
        'ok',
        '$root.groupage.data().job().minOrderState() >= 1090',
      ),
    ],
    footer(),
  ),
  showTemperatureInfo: '{ show: false, printCheckbox: false, fromTime: "", toTime: "", getClosestTo: false}',
  ...perCheckpoint(tourStopsAndService, () => ({ autoCloseEmptyTransactionStatus: '' })),
});
