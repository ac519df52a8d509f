import { stepTo } from '../builders/clicks';
import { backButton, cancelButton, type FooterEntry, footerEntry } from '../builders/footer';
import { entry, type MenuEntry, menu } from '../builders/menu';
import { noList, noText, off } from '../builders/values';
import { importantNotesFooter } from './importantNotes';

const orderState = '$root.groupage.data().transaction().minOrderState()';
const hasJobs = '$root.groupage.data().job().length > 0';

const when = (condition: string) =>
  `(${condition}) && ($root.callParams && $root.callParams.enableMenuEntries !== undefined ? $root.callParams.enableMenuEntries : true)`;

/** Returns an expression: whether the stop list allows the driver to open a finished stop again. */
const reworking = (checkpoint: string) =>
  `$root.getSettings('transactionList.${checkpoint}.enableReworking')`;

const isOpen = (checkpoint: string) => `(${orderState} < 1090) || ${reworking(checkpoint)}`;

const half = { entryStyle: "'twoColumn'" };

const approach = (place = '') =>
  entry({
    caption: `'transactionMenu.${place}approach'`,
    icon: "'mox_icons_approach'",
    enable: when(`${orderState} < 1090`),
    ...stepTo('setApproach', { status: 'ANF' }),
  });

const arrival = (fields: Partial<MenuEntry> = {}, place = '') =>
  entry({
    caption: `'transactionMenu.${place}arrival'`,
    icon: "'mox_icons_arrival'",
    enable: when(`${orderState} < 1050`),
    ...stepTo('setExplicitArrivalStatus', { status: 'ANK', preliminary: false }),
    ...fields,
  });

const departure = (condition: string, fields: Partial<MenuEntry> = {}, place = '') =>
  entry({
    caption: `'transactionMenu.${place}departure'`,
    icon: "'mox_icons_leaving'",
    enable: when(orderState + condition),
    ...stepTo('setStatus', { status: 'ABF' }),
    click: '$root.setTransactionTypeStatus',
    ...fields,
  });

const buttonText = (prefix: string) => `$root.getButtonText("transactionMenu.${prefix}.")`;

const begin = (code: string) =>
  entry({
    caption: buttonText(`${code}.begin`),
    icon: "'mox_icons_arrival'",
    enable: when(`${orderState}==1050`),
    ...stepTo('setStatus', { status: 'STA' }),
    click: '$root.setTransactionTypeStatus',
    ...half,
  });

const finish = (code: string, condition: string, fields: Partial<MenuEntry> = {}) =>
  entry({
    caption: buttonText(`${code}.finish`),
    icon: "'mox_icons_workend'",
    enable: when(condition),
    ...stepTo('jobEdit'),
    click: '$root.executeFinish',
    ...fields,
  });

/** The menu of a stop where consignments are delivered or picked up. */
const stopEntries = (checkpoint: string, code: string, problems: string, icon = '') => [
  approach(),
  arrival(),
  finish(code, `(${isOpen(checkpoint)}) && ${hasJobs}`),
  entry({
    caption: `'transactionMenu.${code}.${problems}'`,
    icon,
    enable: when(isOpen(checkpoint)),
    ...stepTo('problems'),
  }),
];

/** The menu of a stop where a whole vehicle is loaded or unloaded. */
const carrierEntries = (code: string, isWorking: string) => [
  approach(),
  arrival(half),
  begin(code),
  finish(code, `(${isWorking}) && ${hasJobs}`, half),
  departure('>=1080', half),
];

const technicalProblems = (title: string, code: string) => ({
  problemsOTTecProblem: menu(title, [
    entry({ caption: "'transactionMenu.truck'", ...stepTo(`problems${code}OTTecProblemTruck`) }),
    entry({ caption: "'transactionMenu.trailer'", ...stepTo(`problems${code}OTTecProblemTrailer`) }),
  ]),
});

const blankEntry = () => footerEntry({ enable: 'true', icon: "''" });

const loadingUnitStatusMenu = () => {
  const isChosen = '$root.loadingUnitEquipmentId';
  const footerEntries: FooterEntry[] = [
    footerEntry({ ...backButton(), visible: `${isChosen} === ''` }),
    blankEntry(),
    blankEntry(),
    footerEntry({ ...cancelButton(), visible: `${isChosen} !== ''` }),
    blankEntry(),
  ];
  return {
    ...menu("'transactionMenu.loadingUnitStatusMenuTitle'", [], footerEntries),
    visible: {},
  };
};

/**
 * Sets the label of a stop's copy: "A" becomes "A_2", and "A_2" becomes "A_3". A number of more than nine digits is not
 * a counter, but belongs to the label itself.
 */
const nextLabel = `function(){
  var label = item.target.refIdLabel;
  var numbered = /^(.*_)(\\d{1,9})$/.exec(label);
  target.refIdLabel = numbered ? numbered[1] + (Number(numbered[2]) + 1) : label + '_2';
}()`;

const everyStop = () => ({
  sharedProcessingforFinish: "'processingShared'",
  singleProcessingforFinish: "'jobEditScan'",
  ...noText('configCheckpoint', 'processingWorkflow', 'setLoadingUnitStatus'),
  ...noList('preprocessingWorkflow', 'filterForInternalMailCheck'),
  showInitialTemperature: 'false',
  showConfirmImportantNotes: 'true',
  showAdviceDialog: 'false',
  showImportantNotesDialog: 'false',
  closeByPauseSubProcessing: true,
  nextStepAfterNotes: "'getNextStep'",
  arrivalTimeMandatory: true,
  alwaysGenerateImplicitArrival: false,
  copyTask: { reopenMenu: 'true', enrichTargetStatus: nextLabel, copyJobs: true, copyUnits: false },
  notes: { footerBtn1: backButton() },
});

type Stop = ReturnType<typeof everyStop>;

const shared: Partial<Stop> = { sharedProcessingforFinish: "'jobEditShared'" };
const withNotes: Partial<Stop> = { showImportantNotesDialog: 'true' };
const carrier: Partial<Stop> = { singleProcessingforFinish: "'jobEdit'" };

/** The menu of a stop. `code` stands for the checkpoint in captions. */
export function transactionMenu() {
  const common = everyStop();
  const loadingUnits = loadingUnitStatusMenu();
  const stop = (code: string, entries: MenuEntry[], differences: Partial<Stop> = {}, problems = '') => {
    const title = `'transactionMenu.${code}.title'`;
    return {
      ...common,
      menus: {
        traMenu: menu(title, entries),
        ...(problems && technicalProblems(title, problems)),
        problems: menu(title, []),
        loadingUnitStatusMenu: loadingUnits,
      },
      ...differences,
    };
  };
  const impeded = 'problems.collectionImpediment';
  const undeliverable = 'problems.undeliverable';
  return {
    ...off('lockUpdates', 'useSharedProcessing', 'callDangerousGoodsAdvice'),
    showAlwaysImportantNotes: true,
    getLoadingUnitForFurtherUse: '',
    footerEntriesImportantNotes: importantNotesFooter(),
    NEUTRAL: stop('neutral', [
      approach('neutral.'),
      arrival({}, 'neutral.'),
      departure(' >= 1050', {}, 'neutral.'),
    ]),
    GROUPAGE_SERVICE_PICKUP: stop('0', stopEntries('GROUPAGE_SERVICE_PICKUP', '0', impeded), shared),
    GROUPAGE_SERVICE_DELIVERY: stop(
      '9',
      stopEntries('GROUPAGE_SERVICE_DELIVERY', '9', undeliverable, "'mox_icons_workend'"),
      { ...shared, ...withNotes },
    ),
    CARGO_PRECARRIER_LOAD: stop('N', stopEntries('CARGO_PRECARRIER_LOAD', 'N', impeded)),
    CARGO_PRECARRIER_UNLOAD: stop('O', stopEntries('CARGO_PRECARRIER_UNLOAD', 'O', undeliverable), withNotes),
    CARGO_CARRIER_LOAD: stop(
      'F',
      carrierEntries('F', `(${orderState}==1060) || ${reworking('CARGO_CARRIER_LOAD')}`),
      { ...carrier, ...withNotes },
      'F',
    ),
    CARGO_CARRIER_UNLOAD: stop(
      'K',
      carrierEntries('K', `${orderState}==1060 || ${reworking('CARGO_CARRIER_UNLOAD')}`),
      carrier,
      'K',
    ),
    GROUPAGE_SERVICE_PICKUP_EMPTIES: stop('K', stopEntries('GROUPAGE_SERVICE_PICKUP_EMPTIES', '0', impeded)),
    GROUPAGE_SERVICE_DELIVERY_EMPTIES: stop(
      'K',
      stopEntries('GROUPAGE_SERVICE_DELIVERY_EMPTIES', '0', impeded),
    ),
    GROUPAGE_SERVICE_LOAD: stop('B', stopEntries('GROUPAGE_SERVICE_LOAD', 'B', impeded)),
    GROUPAGE_SERVICE_UNLOAD: stop('E', stopEntries('GROUPAGE_SERVICE_UNLOAD', 'E', 'problems')),
    GROUPAGE_SERVICE_HD_LOAD: stop('B', [], shared),
    GROUPAGE_SERVICE_HD_DELIVERY: stop('9', [], shared),
    GROUPAGE_SERVICE_HD_PICKUP: stop('0', [], shared),
    GROUPAGE_SERVICE_HD_PICKUP_RETURNS: stop('N', [], shared),
    GROUPAGE_SERVICE_HD_UNLOAD: stop('U', [], shared),
    GROUPAGE_SERVICE_HD_UNLOAD_RETURNS: stop('O', [], shared),
    SERVICE: stop('K', [approach(), arrival(half), departure('>=1080', half)], withNotes, 'K'),
  };
}
