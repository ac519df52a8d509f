import { waitAtMost } from '../../../../core/waitAtMost';
import type { WorkflowSteps } from '../../../../core/workflowDefinition';
import { finalStep, functionSteps, links, viewStep } from '../../../../core/workflowTable';
import { allowsCancel } from '../checkSettings';
import type { CheckModuleVm } from './members';

/**
 * The maximum time in milliseconds to wait until the check is sent. It is already stored: after this time, the page
 * says that it will be sent later.
 */
const SENDING_TIMEOUT = 7500;

const TITLE = 'vehicleCheck.title';

const showResult = (id: string, resultViewText: string) => ({
  id,
  type: 'setStateStep' as const,
  params: { resultViewTitle: TITLE, resultViewText },
  omitPush: true,
});

/** The last part of a check: it is signed, stored and sent, or cancelled. */
export const closing: WorkflowSteps = {
  steps: [
    ...functionSteps<CheckModuleVm>({
      prepareDriverSignature: (viewmodel) => viewmodel.prepareDriverSignature(),
      getSettingsCoSigner: (viewmodel) => viewmodel.getSettingsForCoSigner(),
      viewSignatureCheckCancel: allowsCancel,
      showSigner: ({ showSigner }) => showSigner(true),
      saveDriverSignature: (viewmodel) => viewmodel.saveDriverSignature(),
      checkCoSigner: ({ settings, showCoSignature, vehicleCheck }) =>
        settings().vehicleCheckSignature.coSigner && showCoSignature() && !vehicleCheck.coSignature(),
      prepareCoDriverSignature: (viewmodel) => viewmodel.prepareCoDriverSignature(),
      checkViewConfirmOperatingHours: (viewmodel) => viewmodel.checkViewConfirmOperatingHours(true),
      saveData: ({ vehicleCheck, callParams }) => vehicleCheck.saveData(callParams.tourStart),
      getPageBeforeSaving: (viewmodel) =>
        viewmodel.checkSettingsShowVehicleCheck() === 'registerOnly'
          ? 'vehicleDataPrev'
          : 'prev:viewSignature',
      setEndActivityStatus: (viewmodel) => viewmodel.setEndOrAbortActivityStatus(false),
      triggerDataTransmission: ({ registration }) =>
        waitAtMost(SENDING_TIMEOUT, registration.triggerDataTransmission(), 'error'),
      endCheck: (viewmodel) => viewmodel.endCheck(),
      checkRegisterVehicle: (viewmodel) => viewmodel.checkRegisterUnregisteredVehicle(),
      checkLockDevice: (viewmodel) => viewmodel.checkLockDevice(),
      deleteLoadingUnitsAfterProcess: (viewmodel) => viewmodel.deleteLoadingUnitsAfterProcess(),
      checkfollowWorkflow: ({ settings }) => settings().followWorkflow.length > 0,
      setAbortActivityStatus: async (viewmodel) => {
        // Called even if the check has no defects now, because the driver may have removed defects that were reported
        // earlier. As the check is cancelled, the next one shows them again.
        await viewmodel.vehicleCheck.forgetUnfinished();
        return viewmodel.setEndOrAbortActivityStatus(true);
      },
      deleteLoadingUnitsAfterAbort: (viewmodel) => viewmodel.deleteLoadingUnitsAfterProcess(),
    }),
    {
      id: 'registerVehicle',
      type: 'functionStep',
      params: {
        func: (viewmodel: CheckModuleVm) => viewmodel.registerCheckedVehicle(),
        report: ({ registration }: CheckModuleVm) => ({ values: [['vehicle', registration.vehicleNo()]] }),
      },
      omitPush: true,
    },
    viewStep('viewSignature', 'modules/vehicleCheckSignature', { viewParams: { allowCancel: allowsCancel } }),
    viewStep('viewConfirmOperatingHours', 'modules/vehicleCheckConfirmView', {
      viewParams: {
        resultViewText: 'vehicleCheck.vehicleData.confirmOperatingHoursText',
        resultViewTitle: 'vehicleCheck.vehicleData.confirmOperatingHoursTitle',
        resultViewAddInfo: 'operatingHours',
      },
    }),
    viewStep('viewSaveError', 'modules/resultView', {
      omitPush: true,
      viewParams: { resultViewTitle: TITLE, resultViewText: 'vehicleCheck.saveError' },
    }),
    showResult('saveSuccess', 'vehicleCheck.done'),
    showResult('saveError', 'vehicleCheck.doneError'),
    viewStep('resultView', 'modules/resultView'),
    viewStep('viewConfirmRegisterVehicle', 'modules/vehicleCheckConfirmView', {
      viewParams: {
        resultViewText: 'vehicleCheck.registerVehicleText',
        resultViewTitle: 'vehicleCheck.registerVehicleTitle',
        resultViewAddInfo: 'confirmRegisterVehicle',
      },
    }),
    {
      id: 'callfollowWorkflow',
      type: 'workflowStep',
      params: {
        workflow: 'followWorkflowWf',
        workflowParams: ({ settings }: CheckModuleVm) => ({ followWorkflow: settings().followWorkflow }),
      },
    },
    viewStep('viewConfirmAbort', 'modules/confirmAbort'),
    finalStep,
  ],
  flow: links(
    ['viewConfirmAbort', 'next', 'setAbortActivityStatus'],
    ['viewConfirmAbort', 'every', 'prev'],
    ['setAbortActivityStatus', 'every', 'deleteLoadingUnitsAfterAbort'],
    ['deleteLoadingUnitsAfterAbort', 'every', 'finish', 'abort'],

    ['prepareDriverSignature', 'every', 'getSettingsCoSigner'],
    ['getSettingsCoSigner', 'every', 'viewSignature'],
    ['viewSignature', 'next', 'saveDriverSignature'],
    ['viewSignature', 'abort', 'viewSignatureCheckCancel'],
    ['viewSignature', 'every', 'showSigner'],
    // The signer and the co-signer have the same page. From the co-signer, this leads back to the signer, and from the
    // signer to the page before.
    ['showSigner', 'every', 'prev-2'],
    ['viewSignatureCheckCancel', false, 'viewSignature'],
    ['viewSignatureCheckCancel', 'every', 'viewConfirmAbort'],
    ['saveDriverSignature', 'every', 'checkCoSigner'],
    ['checkCoSigner', true, 'prepareCoDriverSignature'],
    ['checkCoSigner', 'every', 'checkViewConfirmOperatingHours'],
    // If the co-signer tries to continue without a signature, their page opens again, but does not count as a further
    // step. So one step back still leads to the signer.
    ['prepareCoDriverSignature', true, 'prev:viewSignature'],
    ['prepareCoDriverSignature', 'every', 'viewSignature'],

    ['checkViewConfirmOperatingHours', true, 'viewConfirmOperatingHours'],
    ['checkViewConfirmOperatingHours', 'every', 'saveData'],
    ['viewConfirmOperatingHours', 'next', 'saveData'],
    ['viewConfirmOperatingHours', 'every', 'getPageBeforeSaving'],

    ['saveData', 'error', 'viewSaveError'],
    ['saveData', 'every', 'setEndActivityStatus'],
    ['viewSaveError', 'every', 'getPageBeforeSaving'],
    ['getPageBeforeSaving', 'every', 'result'],
    ['setEndActivityStatus', 'every', 'triggerDataTransmission'],
    ['triggerDataTransmission', 'error', 'saveError'],
    ['triggerDataTransmission', 'every', 'saveSuccess'],
    [['saveSuccess', 'saveError'], 'every', 'endCheck'],
    ['endCheck', 'every', 'resultView'],
    // The next check is already open, so its vehicle must not be replaced by the vehicle of this check.
    ['resultView', 'replaced', 'checkLockDevice'],
    ['resultView', 'every', 'checkRegisterVehicle'],

    ['checkRegisterVehicle', 'on', 'registerVehicle'],
    ['checkRegisterVehicle', 'ask', 'viewConfirmRegisterVehicle'],
    ['checkRegisterVehicle', 'every', 'checkLockDevice'],
    ['viewConfirmRegisterVehicle', 'next', 'registerVehicle'],
    ['viewConfirmRegisterVehicle', 'every', 'checkLockDevice'],
    ['registerVehicle', 'every', 'checkLockDevice'],
    ['checkLockDevice', 'every', 'deleteLoadingUnitsAfterProcess'],
    ['deleteLoadingUnitsAfterProcess', 'every', 'checkfollowWorkflow'],
    ['checkfollowWorkflow', true, 'callfollowWorkflow'],
    ['checkfollowWorkflow', 'every', 'finish', 'next'],
    ['callfollowWorkflow', 'every', 'finish', 'next'],
  ),
};
