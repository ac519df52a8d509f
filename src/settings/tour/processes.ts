/*
 * Builds the settings for the menu, list and info of tours as plain objects whose rules are
 * JavaScript in text form, evaluated later against names such as `self`, `params` and `$root`. The
 * two rules that pick tours for signing handle their own special cases first and then run the
 * shared statements of `idsOfTours`. Those statements push to `proIds` and return it, so a rule
 * must declare `proIds` before it inserts them.
 */
import { stepTo } from '../builders/clicks';
import { backEntry, confirmFooter, footer } from '../builders/footer';
import { entry, menu } from '../builders/menu';
import { noText } from '../builders/values';
import { tourStateIcons } from './transactionListIcons';
import { LISTED_CHECKPOINTS, tourLines } from './transactionListLines';

/**
 * Returns statements that collect the ids of the tours in `set`: of all tours, or only of tours that have a stop at one
 * of the wanted checkpoints.
 */
const idsOfTours = (wish: string, set: string) => `
  var checkpoints = ${wish}.checkpoints || [];
  if (${wish}.process === 'all' || checkpoints.length) {
    ${set}.process().forEach(function(tour) {
      var isMeant = ${wish}.process === 'all' || tour.tra().getCheckpoints().some(function(checkpoint) {
        return checkpoints.indexOf(checkpoint) !== -1;
      });
      if (isMeant) proIds.push(tour.getId());
    });
  }
  return proIds;`;

/**
 * Gives [] without a configuration and the one tour of the call for 'active'. With { checkpoints:
 * ['SERVICE'] } a tour counts once, however many of its stops match, and {} gives [].
 */
const toursToSign = `function(){
  var proIds = [];
  if (!buttonConfiguration) return proIds;
  if (buttonConfiguration.process === 'active') return [self.callParams.data.getId()];
${idsOfTours('buttonConfiguration', "self.getDataSetForWorkflow('transactionList')")}
}()`;

/**
 * Unlike the rule of the menu, it also knows 'selected', which returns before the shared
 * statements, so checkpoints in the same params are then ignored.
 */
const selectedToursToSign = `function(){
  var proIds = [];
  if (!params) return proIds;
  if (params.process === 'active') return [self.groupage.activeData().getId()];
  if (params.process === 'selected') {
    self.groupage.data().pro().forEach(function(tour) {
      if (tour.meta.checked()) proIds.push(tour.getId());
    });
    return proIds;
  }
${idsOfTours('params', 'self.groupage.data()')}
}()`;

/**
 * The caller passes `enable` because the menu judges all tours together, but the list judges only
 * the active one.
 */
const beginEntry = (enable: string) =>
  entry({ caption: "'processMenu.begin'", enable, ...stepTo('setStatus', { status: 'BEG' }) });

/**
 * With a lowest order state of 1020 only the first entry is enabled, with 1030 only the second.
 */
export const processMenu = () => ({
  processMenu: menu("'processMenu.title'", [
    beginEntry('$root.groupage.data().process().minOrderState() != 1030'),
    entry({
      caption: "'processMenu.returns'",
      enable: '$root.groupage.data().process().minOrderState() >= 1030',
      ...stepTo('addNewReturnsTra', { status: 'CRE' }),
    }),
  ]),
  callParamsForProcessStatus: '',
  dataForTourSignature: toursToSign,
  registerVehicleByPlanningData: false,
  processLabelCheck: 'false',
});

export const tourSelect = () => ({
  // The name of a text, without the quotes of an expression.
  dialogTitle: 'tourSelect.title',
  checkpoints: LISTED_CHECKPOINTS,
  iconListOrderStatesProcess: tourStateIcons(),
  processClickFunction: 'false',
  dataForTourSignature: selectedToursToSign,
  callParamsForProcessStatus: '',
  showLoadingUnits: false,
  processHeaderStyle: "{'animation': '', 'color': '', 'backgroundColor': ''}",
  checkCloseWorkflow: 'false',
  footerEntries: footer(backEntry()),
  processMenu: menu("'processMenu.title'", [
    beginEntry('$root.groupage.activeData() && $root.groupage.activeData().currentStatus.orderState != 1030'),
  ]),
  list: tourLines(),
});

export const processInfo = () => ({ showLoadingUnits: false, ...noText('loadingUnitsStyle') });

export const processDataEdit = () => ({ footerEntries: confirmFooter() });
