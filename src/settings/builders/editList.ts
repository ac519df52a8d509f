import { choiceStep, editListStep } from './clicks';
import { cameraScanEntry, cancelEntry, type FooterEntry, footer, footerEntry, okEntry } from './footer';
import { listLine } from './listLine';
import { orderStateIcons } from './orderStates';
import { noList, noText, off } from './values';

const place = (party: string) =>
  `$root.concatWithSeperator(target.${party}.country, target.${party}.postcode, target.${party}.city)`;

/** The two lines of a consignment in a list: how much it is, and where it comes from or goes to. */
export const jobRows = () => ({
  line1: listLine(
    "$root.concatWithSpace(target.unitCounter, $root.countTransportUnitType(target.positionInfo), '-')",
    'target.weight',
    "'measure.weight'",
  ),
  line2: listLine(`$root.isCheckpointLoading(checkpoint) ? ${place('addressee')} : ${place('dispatcher')}`),
});

/** Settings that all lists of consignments and their packages have. */
export const editList = (footerEntries: FooterEntry[]) => ({
  showJobInfoButton: false,
  list: jobRows(),
  iconList: orderStateIcons(),
  ...noText('headerFontColor', 'headerBackgroundColor', 'unitFontColor', 'unitBackgroundColor'),
  ...noText('headerFontColorActive', 'headerBackgroundColorActive'),
  ...noText('unitFontColorActive', 'unitBackgroundColorActive'),
  footerEntries,
});

/**
 * Settings for hiding entries that are done.
 *
 * @param isHidden whether they are hidden from the start
 */
export const hideDone = (isHidden: boolean) => ({
  hideDoneElements: isHidden,
  hideDoneCondition: 'item.currentStatus.master.flags && item.currentStatus.master.flags.done',
  hideContiniuosCondition: '',
  hideSiblingsAndChilds: true,
});

/** Settings for the scan field of a list, and for checking the data of its consignments. */
export const checkedData = () => ({
  showJobInformationRow: false,
  checkJobData: true,
  scanInputField: { showField: false, dataDefinition: 'job' },
});

export const jobEditList = (footerEntries: FooterEntry[]) => ({
  ...editList(footerEntries),
  ...hideDone(false),
  ...checkedData(),
  ...off('showJobCategory', 'setSingleJobData'),
  ...noList('dataFilter', 'viewSettingsAdditionalText'),
  editListDetailsTemplate: 'masterData/templates/jobEditList/editListDetails',
  editListDetailsTemplateFix: 'masterData/templates/jobEditList/editListDetailsFix',
  showUnitMasterInfoInRow: true,
  showUnitSubMasterInfoInRow: true,
});

/** Returns a button that sets one status for all packages. It is enabled while any package is open. */
export const allUnitsEntry = () =>
  footerEntry({
    enable: '$root.groupage.data().unit().minOrderState() < 1090',
    click: editListStep('setAllUnitStatusMenu'),
    icon: "'mox_icons_adopt_actual_nominal'",
  });

/**
 * Returns a button that continues if all consignments are done. Otherwise, the button offers a status for all of them.
 */
export const finishEntry = (enable?: string) => ({
  ...okEntry(enable),
  click: `$root.groupage.data().job().minOrderState() < 1090 ? ${choiceStep('setAllJobStatusMenu')} : ${choiceStep('next')}`,
});

export const editListFooter = () =>
  footer(cameraScanEntry(), allUnitsEntry(), cancelEntry(), finishEntry('true'));

/** The icons of consignments and packages that are done. */
export const doneIcons = () => ({
  jobIconListOrderStates: orderStateIcons(
    [1090, "'mox_icons_ok'", "'mox-green'", 2],
    [1091, "'mox_icons_ok_negativ'", "'mox-red'", 3],
  ),
  unitIconListOrderStates: orderStateIcons(
    [1090, "'mox_icons_ok'", "'mox-green'"],
    [1091, "'mox_icons_ok_negativ'", "'mox-green'"],
    [1092, "'mox_icons_ok_negativ'", "'mox-red'"],
    [1100, "'mox_icons_ok'", "'mox-green'"],
  ),
});
