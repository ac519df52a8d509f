/*
 * Lets the driver correct recorded defects from two lists: switch a status, or edit its remark or
 * photos. A button first leads to a step that saves the touched status and its list, then a step
 * loads the remark or photos of that saved status, an edit page opens, and a save step leads back
 * to the list. If the driver leaves the edit page another way, the status itself may be removed.
 * The functions and the flow belong together, because the flow picks the next step by the id of a
 * step and by its result.
 */
import type { WorkflowSteps } from '../../../../core/workflowDefinition';
import { functionSteps, links, type StepFunction, viewStep } from '../../../../core/workflowTable';
import { allowsCancel } from '../checkSettings';
import { isMandatory } from './checkListSteps';
import type { CheckModuleVm } from './members';

/**
 * The touched status arrives as the third argument of the step. The result list and the damage
 * report share this function, but use it under separate step ids, because the flow has to lead
 * back to a different page for each.
 */
const switchStatus: StepFunction<CheckModuleVm> = ({ vehicleCheck }, _result, status) =>
  vehicleCheck.switchStatus(null, status);
/**
 * Works like `switchStatus`, but for an entry that is recorded for a position instead of an item.
 */
const switchReasonCode: StepFunction<CheckModuleVm> = ({ vehicleCheck }, _result, status) =>
  vehicleCheck.switchReasonCode(null, status);
/**
 * Builds a step that remembers the touched status together with the id of the list it was touched
 * in. It must run before `getRemark` or `getImages`, because these get no status from the page and
 * read the saved one instead.
 */
const saveTouched =
  (view: string): StepFunction<CheckModuleVm> =>
  (viewmodel, _result, status) =>
    viewmodel.savePrevResultAndView(status, view);
/**
 * Reads the status that a `saveTouched` step has stored before, not the arguments of its own step.
 * Without that earlier step, it would load the remark of the entry touched last time.
 */
const getRemark: StepFunction<CheckModuleVm> = ({ vehicleCheck, savedActiveStatusFromResultView }) =>
  vehicleCheck.getRemark(savedActiveStatusFromResultView(), true);
/**
 * Also called by `removeImagesResultList` to load the photos again, so it takes only the view
 * model and relies on the saved status.
 */
const getImages = ({ vehicleCheck, savedActiveStatusFromResultView }: CheckModuleVm) =>
  vehicleCheck.getImages(savedActiveStatusFromResultView(), true);

const fromResultList = saveTouched('viewVehicleCheckResultList');
/**
 * The id is more than a label: after a status is removed, the flow compares the remembered list
 * with 'viewDamageReport' to find the way back. Renaming the page means changing this text and
 * that link together.
 */
const fromDamageReport = saveTouched('viewDamageReport');

/** The lists of recorded defects: the result list before the signature, and the report of earlier damages. */
export const resultLists: WorkflowSteps = {
  steps: [
    ...functionSteps<CheckModuleVm>({
      viewVehicleCheckResultListCheckCancel: allowsCancel,
      switchResultStatus: switchStatus,
      switchResultReasonCode: switchReasonCode,
      switchDamageStatus: switchStatus,
      switchDamageReasonCode: switchReasonCode,
      savePrevResultAndResultListView: fromResultList,
      savePrevResultAndResultListViewRC: fromResultList,
      savePrevResultAndResultListViewImage: fromResultList,
      savePrevResultAndResultListViewRCImage: fromResultList,
      savePrevResultAndDamageReportView: fromDamageReport,
      savePrevResultAndDamageReportViewRC: fromDamageReport,
      getRemarkResultList: getRemark,
      getRemarkReasonCodeResultList: getRemark,
      // Runs when the driver confirms the remark page with "next". It differs from the following
      // step only in the second argument.
      saveRemarkResultList: ({ vehicleCheck }) => vehicleCheck.saveRemark(true, false),
      // Runs when the driver leaves the remark page by a result other than "next" or
      // "description", and `checkRemoveStatusRemarkResultList` has not asked for the status to be
      // removed.
      saveRemarkFromPrevResultList: ({ vehicleCheck }) => vehicleCheck.saveRemark(true, true),
      checkRemoveStatusRemarkResultList: isMandatory('editStateRemark'),
      getImageResultList: getImages,
      getImageReasonCodeResultList: getImages,
      // Follows the photo page directly, but also follows `removeImagesResultList` if the status
      // stays. So it has to work with no photos left as well, and then leaves the status with 0
      // photos.
      saveImagesResultList: ({ vehicleCheck }) => vehicleCheck.saveImages(true),
      // Runs when the driver aborts the photo page. The flow goes on to
      // `checkRemoveStatusImageResultList` whatever this returns, and that step decides between
      // removing the status and saving it without the photos.
      removeImagesResultList: (viewmodel) => {
        // The removal has to come before the reload, or the reload would bring back the photos
        // that are about to go.
        viewmodel.vehicleCheck.removeImages();
        // The list of photos still has the removed ones, and would save them again. So it is loaded again.
        return getImages(viewmodel);
      },
      checkRemoveStatusImageResultList: isMandatory('editStateImage'),
      // Returns the remembered list as the result, because the flow branches on it:
      // 'viewDamageReport' leads back to the report, and another value, such as
      // 'viewVehicleCheckResultList', leads to `resetData`.
      removeStatusResultList: ({ vehicleCheck, prevResultList }) => {
        // There may be no current status, and then `undefined` is passed on instead of reading
        // `value` from nothing.
        vehicleCheck.removeStatus(vehicleCheck.currentStatus()?.value, null, null);
        return prevResultList;
      },
      // The remark path and the photo path both end here, and the result names the page to show
      // next.
      getPrevResultListView: (viewmodel) => viewmodel.getPrevResultListView(),
    }),
    viewStep('viewVehicleCheckResultList', 'masterData/templates/vehicleCheck/checkResultList', {
      viewParams: { allowCancel: allowsCancel },
      skipsFaultyPage: true,
    }),
    viewStep<CheckModuleVm>('editRemarkResultList', 'modules/vehicleCheckRemarkResultLists', {
      viewParams: { editState: ({ vehicleCheck }) => vehicleCheck.checkFlags('editStateRemark') },
    }),
    { id: 'editImagesResultList', type: 'workflowStep', params: { workflow: 'imageCaptureWf' } },
  ],
  flow: links(
    ['savePrevResultAndDamageReportView', 'every', 'getRemarkResultList'],
    ['savePrevResultAndDamageReportViewRC', 'every', 'getRemarkReasonCodeResultList'],
    [['switchResultReasonCode', 'switchResultStatus'], 'every', 'prev:viewVehicleCheckResultList'],
    [['switchDamageReasonCode', 'switchDamageStatus'], 'every', 'prev:viewDamageReport'],

    [['getRemarkResultList', 'getRemarkReasonCodeResultList'], 'every', 'editRemarkResultList'],
    ['editRemarkResultList', 'next', 'saveRemarkResultList'],
    ['editRemarkResultList', 'description', 'viewVehicleCheckDescription'],
    ['editRemarkResultList', 'every', 'checkRemoveStatusRemarkResultList'],
    ['checkRemoveStatusRemarkResultList', true, 'removeStatusResultList'],
    ['checkRemoveStatusRemarkResultList', 'every', 'saveRemarkFromPrevResultList'],
    [['saveRemarkFromPrevResultList', 'saveRemarkResultList'], 'every', 'getPrevResultListView'],
    ['getPrevResultListView', 'every', 'result'],

    [['getImageResultList', 'getImageReasonCodeResultList'], 'every', 'editImagesResultList'],
    ['editImagesResultList', 'abort', 'removeImagesResultList'],
    ['editImagesResultList', 'every', 'saveImagesResultList'],
    ['removeImagesResultList', 'every', 'checkRemoveStatusImageResultList'],
    ['checkRemoveStatusImageResultList', true, 'removeStatusResultList'],
    ['checkRemoveStatusImageResultList', 'every', 'saveImagesResultList'],
    ['saveImagesResultList', 'every', 'getPrevResultListView'],

    // After a defect was removed in the result list, the driver continues in the check list, where the item can be
    // marked again.
    ['removeStatusResultList', 'viewDamageReport', 'prev:viewDamageReport'],
    ['removeStatusResultList', 'every', 'resetData'],

    ['viewVehicleCheckResultList', ['switchResultReasonCode', 'switchResultStatus'], 'result'],
    ['viewVehicleCheckResultList', 'getRemarkResultList', 'savePrevResultAndResultListView'],
    ['viewVehicleCheckResultList', 'getRemarkReasonCodeResultList', 'savePrevResultAndResultListViewRC'],
    ['viewVehicleCheckResultList', 'getImageResultList', 'savePrevResultAndResultListViewImage'],
    ['viewVehicleCheckResultList', 'getImageReasonCodeResultList', 'savePrevResultAndResultListViewRCImage'],
    ['viewVehicleCheckResultList', 'next', 'prepareDriverSignature'],
    ['viewVehicleCheckResultList', 'abort', 'viewVehicleCheckResultListCheckCancel'],
    ['viewVehicleCheckResultList', 'prev', 'prev:viewVehicleCheckList'],
    ['viewVehicleCheckResultList', 'every', 'resetData'],
    ['viewVehicleCheckResultListCheckCancel', false, 'viewVehicleCheckResultList'],
    ['viewVehicleCheckResultListCheckCancel', 'every', 'viewConfirmAbort'],
    ['savePrevResultAndResultListViewImage', 'every', 'getImageResultList'],
    ['savePrevResultAndResultListViewRCImage', 'every', 'getImageReasonCodeResultList'],
    ['savePrevResultAndResultListView', 'every', 'getRemarkResultList'],
    ['savePrevResultAndResultListViewRC', 'every', 'getRemarkReasonCodeResultList'],
  ),
};
