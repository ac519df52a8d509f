import { allBut, perCheckpoint } from '../builders/checkpoints';
import { dataInput } from '../builders/dataInput';
import { doneIcons } from '../builders/editList';
import { backButton, cameraScanEntry, cancelEntry, emptyEntry, footer, okEntry } from '../builders/footer';
import { unitEntries, unitMenu } from '../builders/itemMenus';
import { itemRegistration } from '../builders/itemRegistration';
import { noList, noText, off } from '../builders/values';

/** Returns the label of the consignment from which the packages are taken, or else the label of the group. */
const labelOfMaster = `function(){
  var view = self.isFromMasterView();
  var job = view && view[0] && view[0].job()[0];
  return job ? job.target.refIdLabel : self.masterRefIdLabel();
}()`;

/** Settings for combining packages under one label. */
export const masterConsolidation = () => ({
  ...noList('footerEntriesResultView', 'footerEntriesResultViewQuestion'),
  ...perCheckpoint(allBut('SERVICE', 'DOCUMENTATION', 'NEUTRAL'), () => ({
    ...noList('allowedUnitBarcodeTypes', 'allowedMasterBarcodeTypes', 'allowedSubMasterBarcodeTypes'),
    scanBeamAlwaysOn: false,
    actionForClickUnitWithStatus: "'viewUnitMenu'",
    actionForClickUnitWithoutStatus: "'viewUnitStatusMenu'",
    captureMaster: true,
    ...off('useFirstUnitAsMaster', 'captureSubMaster', 'useFirstUnitAsSubMaster'),
    registerMasterAllowed: "'none'",
    ...noText('statusForMaster', 'statusForSubMaster'),
    toggleScanMode: 'false',
    useBaseDataRelation: '',
    editPreloadedMaster: true,
    actionForSecondMasterScan: "'changeMaster'",
    actionForSecondSubMasterScan: "'changeMaster'",
    consolidateWithSameAddress: false,
    crossDockingRule: 'true',
    showPackagingInfoButton: false,
    ...noText('unitFontColor', 'unitBackgroundColor'),
    showRoutingInformation: false,
    routingInformation: '',
    ...off('showRelationInformation', 'showStatusIcons'),
    ...doneIcons(),
    showPhotoIcon: false,
    masterRegistration: {
      ...itemRegistration(),
      registerNewJobMode: 'label',
      newJobIdLabel: labelOfMaster,
      ...noText('newJobTicketId', 'newProcessZel3RefIdLabel'),
    },
    groupageDataInput: { ...dataInput(), allowedSubMasterBarcodeTypes: [] },
    unitMenu: unitMenu(unitEntries()),
    unitStatusMenu: { ...unitMenu(), footerBtn1: backButton() },
    masterEditList: {
      footerEntries: footer(cameraScanEntry(), emptyEntry(), cancelEntry(), okEntry()),
    },
  })),
});
