/*
 * Builds the settings for stops where one page covers both delivery and pickup checkpoints. A menu
 * shows the progress of the two and leads on to partial or complete finishing. Below it, a factory
 * function makes the block of settings that five checkpoints have in common, and a table adds the
 * values in which four of them differ. Many values are strings holding expressions over $root.
 * They are evaluated later, so TypeScript does not check the names inside them.
 */
import { perCheckpoint } from '../builders/checkpoints';
import { stepTo } from '../builders/clicks';
import { doneIcons, editList, finishEntry, hideDone } from '../builders/editList';
import { cameraScanEntry, cancelEntry, emptyEntry, footer, footerEntry } from '../builders/footer';
import { clickActions } from '../builders/itemActions';
import { itemMenus, jobStatusEntry, unitMenu } from '../builders/itemMenus';
import {
  continueEntry,
  hiddenUnlessAskedEntries,
  jobEditFooter,
  packingEntry,
  unitEntriesWithImages,
  unitFooter,
} from '../builders/jobEdit';
import { entry, menu } from '../builders/menu';
import { noList, off, on } from '../builders/values';

/**
 * The two finishing entries use this text in opposite ways: the complete one shows while it holds,
 * the partial one, with "!" in front, while it does not. The "!" works because the text is a
 * single call; a combined condition would need parentheses.
 */
const ALL_DONE = "$root.checkpointsValuesEqual('unitsCntEqual', true)";

/** Returns the entry of a checkpoint. It shows how many packages are done, with an icon if all of them are. */
function countedEntry(name: string, result: string, checkpoint: string, enable = 'true') {
  // The counters are functions, so the text must end in a call, as in
  // $root.checkpoints.GROUPAGE_SERVICE_PICKUP.unitCnt().
  const count = (counter: string) => `$root.checkpoints.${checkpoint}.${counter}()`;
  // With 2 of 5 packages done, the caption ends in "(2/5)". The icon also requires a count above
  // 0, so a checkpoint without packages shows "(0/0)" and no icon.
  return entry({
    caption: `$root.i18nTranslate('jobMenuShared.${name}') + ' (' + ${count('unitDoneCnt')} + '/' + ${count('unitCnt')} + ')'`,
    ...stepTo(result),
    enable,
    icon: `${count('unitsCntEqual')} && ${count('unitCnt')} > 0 ? 'mox_icons_ok' : ''`,
  });
}

/**
 * Delivery can be chosen only while its checkpoint has jobs, whereas returns keep the default
 * 'true' of countedEntry. In the partial entry, attr stands after the spread of stepTo and
 * therefore replaces any attr from there.
 */
const jobMenuShared = () => ({
  ...menu("'jobMenuShared.title'", [
    countedEntry(
      'delivery',
      'startDelivery',
      'GROUPAGE_SERVICE_DELIVERY',
      '$root.checkpoints.GROUPAGE_SERVICE_DELIVERY.jobCnt() > 0',
    ),
    countedEntry('returns', 'startReturns', 'GROUPAGE_SERVICE_PICKUP'),
    entry({
      caption: "'jobMenuShared.partFinish'",
      ...stepTo('startPartlyFinish'),
      // Configurations contain this text with exactly these blanks.
      attr: `{'data-mox-params': '{"result":  "startPartlyFinish"  }'}`,
      enable: '$root.checkAndSetPartFinished(true)',
      visible: `!${ALL_DONE}`,
    }),
    entry({
      caption: "'jobMenuShared.finish'",
      ...stepTo('startFinish'),
      enable: ALL_DONE,
      visible: ALL_DONE,
    }),
  ]),
  footerSharedMenu: {
    footerBtn1: footerEntry({
      enable: 'true',
      icon: "'mox_icons_back'",
      click: "function() {$root.step('prev')}",
    }),
    footerBtn2: emptyEntry(),
    footerBtn3: emptyEntry(),
    footerBtn4: emptyEntry(),
  },
});

/**
 * Adds one menu to the unit menus of itemMenus. The inner spread is needed because a bare
 * unitMenus key would replace the whole group and lose the other menus in it.
 */
function menus() {
  const ofItems = itemMenus([]);
  return { ...ofItems, unitMenus: { ...ofItems.unitMenus, unitMasterStatusMenu: unitMenu() } };
}

/**
 * The click stands after the spread so that it wins over one from finishEntry. A lowest order
 * state of 1089 leads to setAllUnitStatusMenu, while 1090 or more goes straight on with 'next'.
 */
const finishUnitsEntry = () => ({
  ...finishEntry(),
  click:
    "function(data, event){$root.step(data, event, $root.groupage.data().job().minOrderState() < 1090 ? 'setAllUnitStatusMenu' : 'next');}",
});

/** Settings for stops at which the driver works on deliveries and returns together. */
export const jobEditShared = () => ({
  jobMenuShared: jobMenuShared(),
  footerEntriesUnitEditListMaster: footer(cameraScanEntry(), emptyEntry(), cancelEntry(), {
    ...continueEntry(),
    icon: "'mox_icons_forward'",
  }),
  showScanReturns: false,
  ...on('showImportantNotes', 'finishCheckpointsSeperately'),
  setSignatureToAllDoneJobs: false,
  abortSignatureResetAllStatus: true,
  useFreightOrders: false,
  checkpoints: 'GROUPAGE_SERVICE_PICKUP,GROUPAGE_SERVICE_DELIVERY',
  ...perCheckpoint(
    [
      'GROUPAGE_SERVICE_PICKUP',
      'GROUPAGE_SERVICE_DELIVERY',
      'CARGO_CARRIER_LOAD',
      'CARGO_CARRIER_UNLOAD',
      'SERVICE',
    ],
    () => ({
      jobEditView: 'jobEditList',
      registeringScan: 'off',
      extendJob: true,
      ...off('showStatusIcons', 'showPhotoIcon', 'showPackagingInfoButton', 'usePresetMode'),
      showSeperateViewForReturnPackingMaterials: false,
      closeEmptyJobStatus: '',
      jobPacking: { exchangeOnly: true },
      actionForFirstUnitScan: "'setStatus'",
      actionForSecondUnitScan: "'viewUnitMenu'",
      actionForFirstJobScan: "'viewJobStatusMenu'",
      actionForSecondJobScan: "'viewJobMenu'",
      ...clickActions(),
      ...noList('allowedUnitBarcodeTypes', 'allowedMasterBarcodeTypes', 'allowedJobBarcodeTypes'),
      obstacleForNonreadableOnly: false,
      chaoticScan: 'ask',
      userObstacle: 'first',
      userObstacleInputCount: 3,
      jobEditList: { ...editList(jobEditFooter()), ...hideDone(true), showImportantNotes: true },
      ...doneIcons(),
      ...menus(),
    }),
    {
      GROUPAGE_SERVICE_PICKUP: {
        jobEditView: 'jobEditListUnit',
        registeringScan: 'ask',
        jobEditList: { footerEntries: jobEditFooter(undefined, continueEntry()) },
        jobMenus: { jobMenu: { entries: [jobStatusEntry(), packingEntry()] } },
        unitMenus: { unitMenu: { entries: unitEntriesWithImages() } },
      },
      GROUPAGE_SERVICE_DELIVERY: {
        jobEditView: 'unitEditListMaster',
        jobEditList: { footerEntries: unitFooter(finishUnitsEntry()) },
        jobMenus: { jobMenu: { entries: [jobStatusEntry()] } },
        unitMenus: { unitMenu: { entries: hiddenUnlessAskedEntries() } },
      },
      CARGO_CARRIER_LOAD: { registeringScan: 'ask' },
      SERVICE: { jobEditList: { showImportantNotes: false } },
    },
  ),
});
