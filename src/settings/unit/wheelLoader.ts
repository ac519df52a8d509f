/*
 * Assembles the menu, rules, texts and footers for a wheel loader page, and separately the
 * settings for creating a new order. The rules come from `wheelLoaderRules` as expression strings.
 * Loading and unloading share one base, and unloading replaces the entries that depend on where
 * the weight comes from: loading shows the values of the scale, unloading those kept in
 * `remainingLoad` and `currentLoad`. The menu entries set `orderInProgress`, and other conditions
 * and texts on the page depend on it.
 */
import { perCheckpoint } from '../builders/checkpoints';
import { dataStep } from '../builders/clicks';
import { backEntry, cancelEntry, emptyEntry, footer, okEntry } from '../builders/footer';
import { itemRegistration } from '../builders/itemRegistration';
import { entry } from '../builders/menu';
import { noText, off, on } from '../builders/values';
import {
  addWeighing,
  errorTime,
  isLoaded,
  isUnloaded,
  loadedText,
  missingText,
  needsReset,
  shovelText,
  startLoading,
  startUnloading,
  statusOfButton,
  statusOfReading,
  statusText,
  statusTime,
  updateLoad,
} from './wheelLoaderRules';

/**
 * An expression for the state between two orders. The scale status Z blocks it even if no order is
 * in progress.
 */
const isIdle = "!$root.orderInProgress() && $root.scaleStatus() !== 'Z'";
/**
 * An order can't be ended while the timer runs or the scale reports F, the state in which the
 * shovel can be emptied. Otherwise the order could end in the middle of a lift.
 */
const canEnd =
  "!$root.setTimerActive() && $root.orderInProgress() && $root.scaleStatus() !== 'Z' && $root.scaleStatus() !== 'F'";

/** @param orderInProgress whether an order is in progress after this choice; missing if that does not change */
const choice = (result: string, enable: string, visible = 'true', orderInProgress?: boolean) =>
  entry({
    caption: `'wheelLoader.menu.${result}'`,
    enable,
    visible,
    click:
      orderInProgress === undefined
        ? `function(){ $root.step('${result}')}`
        : `function(){ $root.selectedMenu = '${result}'; $root.orderInProgress(${orderInProgress}); $root.step('${result}')}`,
  });

/**
 * Starting needs an active consignment whose state is below 1091, so 1090 can still be started but
 * 1091 can't. Releasing and cancelling take turns: the first is visible during an order, the
 * second outside of one. `cancelShovel` and `resetScale` pass no last argument, so they leave
 * `orderInProgress` as it is.
 */
const orderMenu = () => ({
  menuTitle: "'wheelLoader.title'",
  menuStyle: '',
  entries: [
    choice(
      'startOrder',
      `${isIdle} && !!$root.groupage.activeData() && $root.groupage.activeData().currentStatus.orderState < 1091`,
      'true',
      true,
    ),
    choice('cancelShovel', '$root.setTimerActive()'),
    choice('releaseOrder', canEnd, '$root.orderInProgress()', false),
    choice('cancelOrder', isIdle, '!$root.orderInProgress()', false),
    choice('closeOrder', canEnd, 'true', false),
    choice('resetScale', "!$root.setTimerActive() && $root.scaleStatus() === 'W'"),
  ],
});

function registration() {
  // Takes the two named settings out, so that `shared` holds the rest. The values after the spread
  // replace shared ones of the same name, so they have to stay below it.
  const { newProcessIdLabel, setPlanningDate, ...shared } = itemRegistration();
  return {
    ...shared,
    defaultLabelForRegister: "self.groupage.activeData() ? self.groupage.activeData().target.getLabel() : ''",
    registeringUnitToSpecialPlace: false,
    registerNewJobMode: 'label',
    newJobTicketId: '',
  };
}

/**
 * The inner quotes are part of the value: it is an expression that gives a text, not a bare class
 * list.
 */
const LARGE = "'mox-text-bold mox-font-xxl'";

/** Settings for a wheel loader, which loads an order shovel by shovel while its scale adds up the weight. */
export const wheelLoader = () => ({
  checkResetScale: needsReset,
  ...perCheckpoint(
    ['CARGO_PRECARRIER_LOAD', 'CARGO_PRECARRIER_UNLOAD'],
    () => ({
      menu: orderMenu(),
      initializeData: startLoading,
      initOnDataUpdate: updateLoad,
      checkNewOrder: 'false',
      jobStatusCondition: statusOfReading,
      jobStatusForManualShovel: "'HUB'",
      jobStatusForReset: "'RESET'",
      jobStatusChangeGranulation: "'EDITR'",
      jobStatusButton: statusOfButton,
      showStartFromHistory: true,
      showWeightReachedView: 'false',
      ...off('showStartOrderView', 'showCloseOrderView'),
      ...on('showCancelOrderView', 'showReleaseOrderView', 'showManualInputShovelView', 'showNewOrderView'),
      conditionForAutomaticClose: isLoaded,
      checkTransactionStatus: "'followStatus'",
      checkProcessStatus: '',
      enrichStatus: addWeighing,
      soundForStatus: [
        { template: 'always', sound: 'unknownBarcode', vibration: false, loop: false, volume: 0 },
      ],
      speechText: '',
      timerForErrorMessage: errorTime,
      timerForStatus: statusTime,
      textForStatus: statusText,
      textForLoadingQuantity: missingText('self.completeVolume() - self.scaleCurrentLoad()'),
      cssForLoadingQuantity: LARGE,
      textForActualShovel: shovelText('scaleWeighingAmount'),
      cssForActualShovel: LARGE,
      textForActualLoading: loadedText('scaleCurrentLoad'),
      cssForActualLoading: LARGE,
      footerEntries: footer({
        ...backEntry(),
        enable: "$root.orderInProgress() === false && $root.scaleStatus() !== 'Z'",
      }),
      detailFooterEntries: footer(backEntry()),
      registration: registration(),
    }),
    {
      CARGO_PRECARRIER_UNLOAD: {
        initializeData: startUnloading,
        showWeightReachedView: 'self.remainingLoad() < 0',
        conditionForAutomaticClose: isUnloaded,
        textForLoadingQuantity: missingText('self.remainingLoad()'),
        textForActualShovel: shovelText('weighingAmount'),
        textForActualLoading: loadedText('currentLoad'),
      },
    },
  ),
});

/**
 * Serves as label for the job, the transaction and the process alike, so all three follow the same
 * pattern.
 */
const ID_OF_NOW = "'$DEVICEID$$TIME$$DATE$'";

/**
 * The last two footer entries keep the look of cancel and OK and replace only the click. This
 * works because `click` stands after the spread. The process workflow is set for the same two
 * checkpoints as in `wheelLoader`.
 */
export const wheelLoaderNewOrder = () => ({
  defaultCheckpoint: 'GROUPAGE_SERVICE_PICKUP',
  jobIdLabel: ID_OF_NOW,
  positionInfo: noText('id', 'keyValuePairs'),
  transactionIdLabel: ID_OF_NOW,
  comObjForProcess: '',
  processIdLabel: ID_OF_NOW,
  registerNewJob: true,
  setStatus: '',
  showOverviewBeforeRegister: true,
  ...off('deleteDataOnAbort', 'stayInDialogIfAbort'),
  footerEntries: footer(
    emptyEntry(),
    emptyEntry(),
    { ...cancelEntry(), click: dataStep('abort') },
    { ...okEntry(), click: dataStep('next') },
  ),
  ...perCheckpoint(['CARGO_PRECARRIER_LOAD', 'CARGO_PRECARRIER_UNLOAD'], () => ({ processingWorkflow: '' })),
});
