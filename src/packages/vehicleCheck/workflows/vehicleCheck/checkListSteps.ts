/*
 * Links the check list pages with the steps that record a defect. A status or reason code chosen
 * on a page is saved and switched; if that gives true, the flow asks for a remark, then for
 * photos, saves the defect and returns to the list. Opening an existing remark or photo joins the
 * same chain further down. The steps hand data to each other through the view model, above all
 * savedPrevResultAddInfo, isReasonCode and vehicleCheck, so their order matters. Where a link
 * leads to 'result', the value returned by the step is the id of the next one.
 */
import type { WorkflowSteps } from '../../../../core/workflowDefinition';
import { functionSteps, links, viewStep } from '../../../../core/workflowTable';
import { allowsCancel } from '../checkSettings';
import type { CheckModuleVm } from './members';

/**
 * These names are results of the list pages and also ids of steps. They pass through saveResult,
 * and getSavedResult later picks the step to open, so a new name here needs a step with the same
 * id.
 */
const ENTRIES = ['getRemark', 'getImage', 'getRemarkReasonCode', 'getImageReasonCode'];

/**
 * Makes a step that gives true if the entry is mandatory. The flow asks this when the driver
 * leaves the remark or the photos without finishing: true removes the status, other results keep
 * it.
 */
export const isMandatory = (field: 'editStateRemark' | 'editStateImage') => (viewmodel: CheckModuleVm) =>
  viewmodel.vehicleCheck.checkFlags(field) === 'mandatory';

/**
 * Serves two step ids, because the status or the reason code has already been read by the time an
 * existing remark is opened.
 */
const getRemark = ({ vehicleCheck, savedPrevResultAddInfo }: CheckModuleVm) =>
  vehicleCheck.getRemark(savedPrevResultAddInfo());
const getImages = ({ vehicleCheck, savedPrevResultAddInfo }: CheckModuleVm) =>
  vehicleCheck.getImages(savedPrevResultAddInfo(), false);

/**
 * Returns the id of the step to go back to. The damage report is tested first, so it wins even if
 * the driver came from the vehicle data.
 */
function leaveList({ vehicleCheck, prevView }: CheckModuleVm): string {
  if (vehicleCheck.damageReport()) return 'viewDamageReport';
  return prevView === 'viewVehicleData' ? 'vehicleDataPrev' : 'viewVehicleCheckResultListCheckCancel';
}

/** The middle part of a check: the driver goes through the check list and marks defects, with remarks and photos. */
export const checkList: WorkflowSteps = {
  steps: [
    ...functionSteps<CheckModuleVm>({
      viewVehicleCheckListCheckCancel: allowsCancel,
      vehicleCheckListPrev: leaveList,
      // Runs when the driver leaves the parts page with prev, next or error, before the flow goes
      // back to the check list.
      resetData: ({ vehicleCheck }) => vehicleCheck.resetData(),
      // The last argument separates the two kinds of entry: false for a status here, true for a
      // reason code in the next step.
      saveStatusFromView: (viewmodel, _result, item) => viewmodel.saveResultFromView(item, false),
      saveReasonCodeFromView: (viewmodel, _result, defect) => viewmodel.saveResultFromView(defect, true),
      // True starts the automatic run through remark and photos. Otherwise the flow returns to the
      // list at once, without passing saveStatus.
      switchStatus: ({ vehicleCheck, savedPrevResultAddInfo }) =>
        vehicleCheck.switchStatus(savedPrevResultAddInfo()),
      switchReasonCode: ({ vehicleCheck, savedPrevResultAddInfo }) =>
        vehicleCheck.switchReasonCode(savedPrevResultAddInfo(), null),
      saveResult: (viewmodel, result, entry) => viewmodel.saveResult(result, entry),
      // Decides whether the status or the reason code is read before the remark or photo opens.
      // Both ways meet again at getSavedResult.
      checkIsStatus: (viewmodel) => viewmodel.checkIsStatus(),
      getStatus: ({ vehicleCheck }) => vehicleCheck.getLastStatus(),
      getReasonCode: ({ vehicleCheck, savedPrevResultAddInfo }) =>
        vehicleCheck.getReasonCode(savedPrevResultAddInfo()),
      getSavedResult: ({ savedResult }) => savedResult(),
      // True opens the remark page. Otherwise the remark is skipped and the photos are checked
      // next.
      checkRemarkAcquireState: ({ vehicleCheck }) => vehicleCheck.getEditState('editStateRemark'),
      getRemark,
      getRemarkReasonCode: getRemark,
      saveRemark: ({ vehicleCheck }) => vehicleCheck.saveRemark(false, false),
      // The second argument marks that the driver went back. The flow then returns to the list,
      // while saveRemark goes on to the photos.
      saveRemarkFromPrev: ({ vehicleCheck }) => vehicleCheck.saveRemark(false, true),
      checkRemoveStatusRemark: isMandatory('editStateRemark'),
      // Reached from the remark and from the photos if a mandatory entry was not given. Without a
      // current status, undefined is passed on.
      removeStatus: ({ vehicleCheck }) =>
        vehicleCheck.removeStatus(vehicleCheck.currentStatus()?.value, null, null),
      switchMetaRemark: ({ vehicleCheck, savedPrevResultAddInfo }) =>
        vehicleCheck.switchRemark(savedPrevResultAddInfo()),
      checkImagesAcquireState: ({ vehicleCheck }) => vehicleCheck.getEditState('editStateImage'),
      getImage: getImages,
      getImageReasonCode: getImages,
      saveImages: ({ vehicleCheck }) => vehicleCheck.saveImages(),
      // Runs if taking photos was aborted. Unless a photo is mandatory, the flow still goes on to
      // saveStatus, so the defect is saved without photos.
      removeImages: ({ vehicleCheck }) => vehicleCheck.removeImages(),
      checkRemoveStatusImage: isMandatory('editStateImage'),
      switchMetaImage: ({ vehicleCheck, savedPrevResultAddInfo }) =>
        vehicleCheck.switchImage(savedPrevResultAddInfo()),
      // Has to run before resetAutoMode, which sets isReasonCode to false. In the other order, a
      // reason code would be saved as a status.
      saveStatus: ({ vehicleCheck, isReasonCode }) =>
        isReasonCode() ? vehicleCheck.saveReasonCode() : vehicleCheck.saveStatus(),
      getPrevCheckListView: (viewmodel) => viewmodel.getPrevCheckListView(),
      // True shows the result list before signing. Otherwise the flow goes straight to
      // prepareDriverSignature, the start of the closing part.
      checkVehicleCheckResultList: ({ vehicleCheck }) => vehicleCheck.checkResultListVisible(),
    }),
    { id: 'setAutoMode', type: 'setStateStep', params: { autoMode: true }, omitPush: true },
    {
      id: 'resetAutoMode',
      type: 'setStateStep',
      params: { autoMode: false, isReasonCode: false },
      omitPush: true,
    },
    viewStep('viewVehicleCheckList', 'masterData/templates/vehicleCheck/checkList', {
      viewParams: { allowCancel: allowsCancel },
      skipsFaultyPage: true,
    }),
    viewStep('viewVehicleCheckListParts', 'masterData/templates/vehicleCheck/checkListParts', {
      skipsFaultyPage: true,
    }),
    viewStep('viewVehicleCheckDescription', 'modules/vehicleCheckDescription'),
    viewStep<CheckModuleVm>('editRemark', 'modules/vehicleCheckRemark', {
      viewParams: { editState: ({ vehicleCheck }) => vehicleCheck.checkFlags('editStateRemark') },
    }),
    { id: 'editImages', type: 'workflowStep', params: { workflow: 'imageCaptureWf' } },
    viewStep('viewCheckListError', 'modules/resultView', {
      viewParams: { resultViewTitle: 'vehicleCheck.title', resultViewText: 'vehicleCheck.checkListError' },
    }),
  ],
  flow: links(
    ['viewVehicleCheckList', 'vehicleCheckListParts', 'viewVehicleCheckListParts'],
    ['viewVehicleCheckList', 'prev', 'vehicleCheckListPrev'],
    ['viewVehicleCheckList', 'abort', 'viewVehicleCheckListCheckCancel'],
    // The driver must not sign a check list that could not be shown.
    ['viewVehicleCheckList', 'error', 'viewCheckListError'],
    ['viewCheckListError', 'every', 'setAbortActivityStatus'],
    [['viewVehicleCheckList', 'viewVehicleCheckListParts'], 'entryStatus', 'saveStatusFromView'],
    [['viewVehicleCheckList', 'viewVehicleCheckListParts'], 'description', 'viewVehicleCheckDescription'],
    [['viewVehicleCheckList', 'viewVehicleCheckListParts'], 'reasonCode', 'saveReasonCodeFromView'],
    [['viewVehicleCheckList', 'viewVehicleCheckListParts'], ENTRIES, 'saveResult'],
    ['viewVehicleCheckList', 'every', 'checkVehicleCheckResultList'],
    ['viewVehicleCheckListParts', ['prev', 'next', 'error'], 'resetData'],
    ['viewVehicleCheckListParts', 'every', 'prepareDriverSignature'],
    ['viewVehicleCheckDescription', 'every', 'prev-1'],
    ['viewVehicleCheckListCheckCancel', false, 'viewVehicleCheckList'],
    ['viewVehicleCheckListCheckCancel', 'every', 'viewConfirmAbort'],
    ['checkVehicleCheckResultList', true, 'viewVehicleCheckResultList'],
    ['checkVehicleCheckResultList', 'every', 'prepareDriverSignature'],
    ['resetData', 'every', 'prev:viewVehicleCheckList'],
    ['vehicleCheckListPrev', 'every', 'result'],

    ['saveStatusFromView', 'every', 'switchStatus'],
    ['saveReasonCodeFromView', 'every', 'switchReasonCode'],
    [['switchStatus', 'switchReasonCode'], true, 'setAutoMode'],
    [['switchStatus', 'switchReasonCode'], 'every', 'getPrevCheckListView'],
    ['setAutoMode', 'every', 'checkRemarkAcquireState'],

    ['saveResult', 'every', 'checkIsStatus'],
    ['checkIsStatus', true, 'getStatus'],
    ['checkIsStatus', 'every', 'getReasonCode'],
    [['getStatus', 'getReasonCode'], 'every', 'getSavedResult'],
    ['getSavedResult', 'every', 'result'],

    ['checkRemarkAcquireState', true, 'getRemark'],
    ['checkRemarkAcquireState', 'every', 'checkImagesAcquireState'],
    [['getRemark', 'getRemarkReasonCode'], 'every', 'editRemark'],
    ['editRemark', 'next', 'saveRemark'],
    ['editRemark', 'description', 'viewVehicleCheckDescription'],
    ['editRemark', 'every', 'checkRemoveStatusRemark'],
    ['checkRemoveStatusRemark', true, 'removeStatus'],
    ['checkRemoveStatusRemark', 'every', 'saveRemarkFromPrev'],
    ['saveRemarkFromPrev', 'every', 'getPrevCheckListView'],
    ['saveRemark', 'every', 'switchMetaRemark'],
    ['switchMetaRemark', 'every', 'checkImagesAcquireState'],

    ['checkImagesAcquireState', true, 'getImage'],
    ['checkImagesAcquireState', 'every', 'saveStatus'],
    [['getImage', 'getImageReasonCode'], 'every', 'editImages'],
    ['editImages', 'abort', 'removeImages'],
    ['editImages', 'every', 'saveImages'],
    ['removeImages', 'every', 'checkRemoveStatusImage'],
    ['checkRemoveStatusImage', true, 'removeStatus'],
    ['checkRemoveStatusImage', 'every', 'switchMetaImage'],
    ['saveImages', 'every', 'switchMetaImage'],
    ['switchMetaImage', 'every', 'saveStatus'],

    ['removeStatus', 'every', 'getPrevCheckListView'],
    ['saveStatus', 'every', 'resetAutoMode'],
    ['resetAutoMode', 'every', 'getPrevCheckListView'],
    ['getPrevCheckListView', 'every', 'result'],
  ),
};
