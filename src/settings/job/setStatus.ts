/*
 * Builds two settings trees for setting statuses, one for consignments and one for packages. Each
 * repeats one block of settings per checkpoint, leaving out 'NEUTRAL', and keeps its footer in
 * `notes`, outside this block. Both trees use the same chamber rule and the same reaction to it,
 * so an edit to either changes both. The rule is source code in a text that ends with its own
 * call, so it yields a result and not a function. It takes the first job of a unit, gives up
 * without a result if the job, its target or the chamber is missing, and otherwise reports a
 * single differing service code even if another one matches.
 */
import { allBut, perCheckpoint } from '../builders/checkpoints';
import { buttonStep } from '../builders/clicks';
import { disabledButton, emptyEntry, footer, okButton, okEntry } from '../builders/footer';
import { noList, noText, off, on } from '../builders/values';

/** Returns "wrongChamber" if the consignment has a service code for another type of chamber. */
const chamberRule = `function(){
  var type = result.output.type;
  var job = data.getType() === 'unit' ? data.job()[0] : data.getType() === 'job' && data;
  if (!job || !job.target || !self.groupage.mdChamber.getChamberByType(type, checkpoint)) return;
  var isOther = function(text){ return text.recType === 'ADDITIONAL_SERVICE_CODE' && text.text !== type; };
  if (job.target.additionalTextList.some(isOther)) return 'wrongChamber';
}()`;

/**
 * Each call returns a new object, so the trees for consignments and packages do not share one.
 * `text` is an expression inside a text: the translation is looked up when that expression is
 * evaluated, not when the settings are built.
 */
const actionForWrongChamber = () => ({
  action: '',
  pwd: "''",
  text: "self.i18nTranslate('processingProcess.wrongChamberPwd')",
});

/**
 * These switches are separate from the ones in the block around them and can differ: `showPayment`
 * is on here, while `checkPayment` is off there. `orderOfImageCheck` names two kinds of image
 * here, in line with `showDocImage: false`, but three in the outer block, so a change to one list
 * has to be considered for the other too.
 */
const autoModus = () => ({
  ...off('showDataEdit', 'showRemark'),
  showPositionInfo: true,
  showPacking: false,
  ...on('showPayment', 'showExtraServices', 'showGoodsImage', 'showImage'),
  showDocImage: false,
  orderOfImageCheck: ['goodsImage', 'image'],
  ...off('showNewAppointment', 'showWaitingTime'),
  ...noList('genericStatusDialogs', 'followWorkflow'),
});

/**
 * Settings for what the driver is asked before a consignment gets a status, and for the data that the status contains.
 */
export const jobSetStatus = () => ({
  notes: {
    footerBtn1: { ...disabledButton(), click: buttonStep('prev') },
    footerBtn3: { ...disabledButton(), enable: 'true' },
    footerBtn4: okButton(),
  },
  ...perCheckpoint(allBut('NEUTRAL'), () => ({
    scanStatus: '',
    abortByPreviousJobSetStatus: true,
    setJobStatusAllowed: '',
    // This setting is a text, not a boolean.
    useConfirmStatusFlag: 'true',
    ...noList('copyStatusData'),
    changeJobStatus: '',
    ...noList('genericStatusDialogs', 'followWorkflow'),
    checkDataEdit: true,
    checkRemark: false,
    checkConditionCallRemark: '',
    ...off('checkPositionInfo', 'checkPacking', 'checkPayment'),
    checkExtraServices: true,
    checkGoodsImage: { enable: true, checkHost: false, hostOnly: false },
    checkConditionCallGoodsImage: '',
    checkImage: true,
    checkConditionCallImage: '',
    checkDocImage: false,
    checkConditionCallDocumentImage: '',
    orderOfImageCheck: ['goodsImage', 'image', 'docImage'],
    ...off('checkNewAppointment', 'checkWaitingTime'),
    packingAccount: noText('accountDestination', 'accountSource'),
    autoModus: autoModus(),
    jobStatusEnrichment: noText(
      'setPlanningTimeOfDay',
      'setProcessingAddressId',
      'setLineCode',
      'statusEnrichment',
    ),
    validateChamberRule: chamberRule,
    actionForWrongChamber: actionForWrongChamber(),
    acquireStatusAppointments: {},
    showImportantNotesDialog: 'no',
  })),
});

/** Settings for the statuses of packages. */
export const unitSetStatus = () => ({
  suppressManScanFlag: false,
  ...perCheckpoint(allBut('NEUTRAL'), () => ({
    ...noText('unitScanStatus', 'singleCustomerUnitsStatus'),
    ...noList('copyStatusData'),
    ...noText('changeUnitStatus', 'setUnitStatusAllowed'),
    // This setting is a text, not a boolean.
    consolidationAllowed: 'true',
    checkConditionCallRemark: '',
    validateChamberRule: chamberRule,
    ...noList('genericStatusDialogs'),
    changeStatusProperties: '',
    ...noList('followWorkflow'),
    actionForWrongChamber: actionForWrongChamber(),
    unitStatusEnrichment: noText('statusEnrichment'),
    unitPacking: noText('name', 'no', 'accountDestination', 'accountSource'),
  })),
  notes: { footerEntries: footer(emptyEntry(), emptyEntry(), emptyEntry(), okEntry()) },
});
